#!/usr/bin/python3
"""Has the relay fetch mail from a server on this machine, and prints how long it took from the greeting to QUIT.

    fetch_bench.py BUILD-FOLDER [--mails 1000] [--size 10240] [--folder FOLDER] [--flush MILLISECONDS] [--calls]

--folder names the disk to work on. --flush has each flush take that time, as on a slow disk. --calls counts the
system calls for one mail instead, with strace.
"""

import argparse
import os
import pathlib
import socketserver
import sys
import tempfile
import threading
import time

sys.path.append(str(pathlib.Path(__file__).resolve().parents[1] / "standin"))
from demo import Client, end, relay, start

TIME_LIMIT = 100  # seconds
LINE = b"The quick brown fox jumps over the lazy dog, again and again.\r\n"
HEADER = b"""From: Ann Lee <ann@lark.example>\r
To: Bob Ray <bob@lark.example>\r
Subject: Letter %d\r
Date: Mon, 5 Jan 2026 10:00:00 +0100\r
MIME-Version: 1.0\r
Content-Type: text/plain; charset=us-ascii\r
\r
"""


class MailServer(socketserver.TCPServer):
    """Serves one POP3 session."""

    def __init__(self, count, size):
        super().__init__(("127.0.0.1", 0), Session)
        self.mails = [HEADER % number + LINE * (size // len(LINE)) for number in range(1, count + 1)]
        self.seconds = None
        self.has_ended = threading.Event()
        threading.Thread(target=self.handle_request, daemon=True).start()


class Session(socketserver.StreamRequestHandler):
    disable_nagle_algorithm = True

    def handle(self):
        begin = time.perf_counter()
        self.wfile.write(b"+OK\r\n")
        for line in self.rfile:
            command, *arguments = line.split()
            self.wfile.write(b"+OK\r\n" + self.body(command, arguments))
            if command == b"QUIT":
                break
        self.server.seconds = time.perf_counter() - begin
        self.server.has_ended.set()

    def body(self, command, arguments):
        mails = self.server.mails
        if command == b"RETR":
            return mails[int(arguments[0]) - 1] + b".\r\n"
        if command == b"UIDL":
            return b"".join(b"%d id%d\r\n" % (i, i) for i in range(1, len(mails) + 1)) + b".\r\n"
        if command == b"LIST":
            return b"".join(b"%d %d\r\n" % (i, len(mail)) for i, mail in enumerate(mails, 1)) + b".\r\n"
        return b""


def processor_seconds(process):
    fields = pathlib.Path(f"/proc/{process.pid}/stat").read_text().rsplit(")", 1)[1].split()
    return (int(fields[11]) + int(fields[12])) / os.sysconf("SC_CLK_TCK")


def fetch(build, folder, count, size, trace=None):
    """Seconds on the clock and of the processor."""
    with tempfile.TemporaryDirectory(prefix="lark-", dir=folder) as home:
        os.environ["LARK_HOME"] = home
        server = MailServer(count, size)
        with Client(build / "standin" / "standin_client") as client:
            client.run("user", "bob", "Bob", "Ray", server.server_address[1], 1)
            client.run("login", "bob")
            with relay(build / "bin" / "larkrelay") as process:
                tracer = trace and start("strace", "-f", "-qq", "-o", trace, "-p", str(process.pid))
                client.run("attach")
                client.run("fetch", 0)
                if not server.has_ended.wait(TIME_LIMIT):
                    sys.exit("The relay doesn't fetch the mail.")
                used = processor_seconds(process)
                client.run("quit")
                process.wait()
                if tracer:
                    end(tracer)
        return server.seconds, used


def count_calls(build, folder, size):
    """The calls for one mail: what a long session has more than a short one, by its further mails."""
    few, many = 50, 250
    with tempfile.NamedTemporaryFile("r", prefix="lark-calls-") as trace:
        calls = []
        for count in few, many:
            fetch(build, folder, count, size, trace.name)
            calls.append(sum(1 for line in open(trace.name, errors="replace") if "(" in line))
    return (calls[1] - calls[0]) / (many - few)


def main():
    parser = argparse.ArgumentParser()
    parser.add_argument("build", type=pathlib.Path)
    parser.add_argument("--mails", type=int, default=1000)
    parser.add_argument("--size", type=int, default=10240)
    parser.add_argument("--folder")
    parser.add_argument("--flush")
    parser.add_argument("--calls", action="store_true")
    arguments = parser.parse_args()
    if arguments.flush:
        os.environ["LD_PRELOAD"] = str(arguments.build.resolve() / "bench" / "libslow_disk.so")
        os.environ["FLUSH_MILLISECONDS"] = arguments.flush
    if arguments.calls:
        print(f"{count_calls(arguments.build, arguments.folder, arguments.size):.1f} system calls for one mail")
        return
    passed, used = fetch(arguments.build, arguments.folder, arguments.mails, arguments.size)
    print(f"{arguments.mails} mails in {passed:.2f} s, {used:.2f} s of the processor")


main()
