#!/usr/bin/python3
"""Has the relay carry a message with an attachment from Ann to Bob, and prints what then lies in Bob's inbox.

    demo.py BUILD-FOLDER [--stay]

Mail server, stand-in client and relay run in temporary folders, and end with the demonstration.
"""

import argparse
import contextlib
import os
import pathlib
import signal
import subprocess
import sys
import tempfile

TIME_LIMIT = 50  # seconds
STOP_SIGNALS = (signal.SIGALRM, signal.SIGTERM, signal.SIGHUP, signal.SIGINT)
SOURCES = pathlib.Path(__file__).resolve().parents[1]
ATTACHMENT = SOURCES / "README.md"
TEXT = "Hi Bob, here is what we talked about. Greetings, Ann"


def start(*command, **pipes):
    """In a session of its own: Ctrl+C reaches only us, and we end the others in order."""
    return subprocess.Popen(command, text=True, start_new_session=True, **pipes)


def end(process):
    """Gives the process time to end by itself, as it does without input. Nothing interrupts us any more."""
    for number in STOP_SIGNALS:
        signal.signal(number, signal.SIG_IGN)
    if process.stdin:
        process.stdin.close()
    try:
        process.wait(timeout=5)
    except subprocess.TimeoutExpired:
        process.kill()
        process.wait()


class Client:
    """The stand-in client, which obeys commands."""

    def __init__(self, program):
        self.process = start(program, stdin=subprocess.PIPE, stdout=subprocess.PIPE)

    def __enter__(self):
        return self

    def __exit__(self, *_):
        end(self.process)

    def run(self, *words):
        """What the command prints. A command that fails ends the demonstration."""
        quoted = ['"%s"' % str(word).replace("\\", "\\\\").replace('"', '\\"') for word in words[1:]]
        print(words[0], *quoted, file=self.process.stdin, flush=True)
        printed = ""
        for line in self.process.stdout:
            if line == "ok\n":
                return printed
            if line.startswith("failed: "):
                sys.exit(f"The client could not {words[0]}: {line.removeprefix('failed: ')}")
            printed += line
        sys.exit("The client has died.")


@contextlib.contextmanager
def mail_servers():
    """The ports for POP3 and SMTP."""
    with tempfile.TemporaryDirectory(prefix="lark-mail-") as folder:
        script = SOURCES / "testing" / "real_mail_servers.py"
        process = start(sys.executable, script, folder, stdin=subprocess.PIPE, stdout=subprocess.PIPE)
        try:
            ports = process.stdout.readline().split()
            if len(ports) != 2:
                sys.exit("The mail server doesn't start.")
            yield ports
        finally:
            end(process)


@contextlib.contextmanager
def relay(program):
    process = start(program, stdin=subprocess.DEVNULL)
    try:
        yield process
    finally:
        process.terminate()
        end(process)


def carry_message(client):
    client.run("attach")
    client.run("send")
    print("The relay has sent her message.")
    client.run("login", "bob")
    client.run("fetch", 1)
    print("It has fetched Bob's mail. This lies in his inbox now:\n")
    inbox = client.run("inbox")
    print("    " + inbox.strip().replace("\n", "\n    ") + "\n")
    for expected in ["Ann Lee", "Our plan", TEXT, f"{ATTACHMENT.name}, {ATTACHMENT.stat().st_size} bytes"]:
        if expected not in inbox:
            sys.exit(f'That is not what Ann wrote: "{expected}" is missing.')


def let_user_try(programs):
    if not (os.environ.get("DISPLAY") or os.environ.get("WAYLAND_DISPLAY")):
        print("There is no display, so no tray icon stays.")
        return
    signal.alarm(0)
    print("Bob's tray icon stays for you to try. Its menu opens the ticker. Another terminal opens the form editor:\n")
    print(f"    LARK_HOME={os.environ['LARK_HOME']} {programs.resolve() / 'larkdraft'}\n")
    print("Press Enter to end.")
    sys.stdin.readline()


def run(build, stay):
    with contextlib.ExitStack() as things:
        # What the relay reads and writes, its settings and named objects included, lies below this folder.
        os.environ["LARK_HOME"] = things.enter_context(tempfile.TemporaryDirectory(prefix="lark-"))
        pop_port, smtp_port = things.enter_context(mail_servers())
        print(f"A mail server runs on this machine, with ports {pop_port} (POP3) and {smtp_port} (SMTP).")
        client = things.enter_context(Client(build / "standin" / "standin_client"))
        client.run("user", "ann", "Ann", "Lee", pop_port, smtp_port)
        client.run("user", "bob", "Bob", "Ray", pop_port, smtp_port)

        client.run("login", "ann")
        client.run("compose", "bob@lark.example", "Our plan", TEXT, ATTACHMENT)
        print(f"Ann has written to Bob, with {ATTACHMENT.name} attached ({ATTACHMENT.stat().st_size} bytes).")

        process = things.enter_context(relay(build / "bin" / "larkrelay"))
        carry_message(client)
        if stay:
            let_user_try(build / "bin")
        client.run("quit")
        if process.wait() != 0:
            sys.exit(f"The relay ended with exit code {process.returncode}.")
    print("The relay, the client and the mail server have ended.")


def give_up(signal_number, _):
    sys.exit("The demonstration takes too long." if signal_number == signal.SIGALRM else "Stopped.")


def main():
    parser = argparse.ArgumentParser()
    parser.add_argument("build", type=pathlib.Path)
    parser.add_argument("--stay", action="store_true", help="leave the tray icon until you press Enter")
    arguments = parser.parse_args()
    for number in STOP_SIGNALS:
        signal.signal(number, give_up)
    signal.alarm(TIME_LIMIT)
    sys.stdout.reconfigure(line_buffering=True)
    run(arguments.build, arguments.stay)


if __name__ == "__main__":
    main()
