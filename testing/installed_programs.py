#!/usr/bin/python3
"""Installs a build into a temporary folder and uses there what it delivers: the programs start, stay, and end in
order with the user's session; the libraries load and answer.

    installed_programs.py BUILD-FOLDER
"""

import contextlib
import ctypes
import os
import pathlib
import signal
import subprocess
import sys
import tempfile
import time

sys.path.append(str(pathlib.Path(__file__).resolve().parents[1] / "standin"))
from demo import STOP_SIGNALS, give_up

PROGRAMS = ["larkrelay", "larkdraft", "larkmarquee"]
RESTORED = ["-session", "1_2"]  # as a desktop starts the programs of its last session
EMPTY_FORM = bytes(58)  # no title, no size, no elements
TIME_TO_START = 5  # seconds
TIME_TO_END = 20


def running(folder):
    """The processes whose program lies in the folder, companions that others have started included."""
    found = {}
    for process in pathlib.Path("/proc").glob("[0-9]*"):
        try:
            program = (process / "exe").readlink()
            state = (process / "stat").read_text().rsplit(")", 1)[1].split()[0]
        except OSError:  # it has ended, or isn't ours
            continue
        if program.parent == folder and state != "Z":
            found[int(process.name)] = program.name
    return found


def tell(process, number):
    with contextlib.suppress(ProcessLookupError):  # it has ended meanwhile
        os.kill(process, number)


def try_programs(folder):
    form = folder / "Letter.frm"
    form.write_bytes(EMPTY_FORM)
    started = {}
    try:
        for name in PROGRAMS:
            if not (folder / name).exists():
                sys.exit(f"{name} isn't installed.")
            words = [*RESTORED, form] if name == "larkdraft" else []
            started[name] = subprocess.Popen([folder / name, *words], stdin=subprocess.DEVNULL, start_new_session=True)
        time.sleep(TIME_TO_START)
        missing = set(PROGRAMS) - set(running(folder).values())
        if missing:
            sys.exit(f"Not running: {', '.join(missing)}.")
        settings = folder.parent / "Windows" / "REGISTRY.INI"
        if not settings.exists() or form.name not in settings.read_text("cp1252"):
            sys.exit("larkdraft doesn't list the form that it was to open.")
        # It gives way to the relay that runs. A box about that one would keep it open.
        subprocess.run([folder / "larkrelay", *RESTORED], check=True, timeout=TIME_TO_END)
        end = time.monotonic() + TIME_TO_END
        told = set()
        while left := running(folder):
            if time.monotonic() > end:
                sys.exit(f"Not ended with the session: {', '.join(left.values())}.")
            for process in left.keys() - told:  # one may have started another just now
                tell(process, signal.SIGTERM)
            told |= left.keys()
            time.sleep(0.1)
        for name, process in started.items():
            if process.wait() < 0:
                sys.exit(f"{name} died of signal {-process.returncode}.")
            # The relay's is 1 when the ticker has started another one before.
            print(f"{name} starts, and ends with exit code {process.returncode}.")
    finally:
        for number in STOP_SIGNALS:
            signal.signal(number, signal.SIG_IGN)
        for process in running(folder):
            tell(process, signal.SIGKILL)


def try_libraries(folder):
    groups = ctypes.CDLL(folder / "liblarkgroups.so")
    groups.pmGetGroups.restype = ctypes.c_void_p
    groups.pmCreateGroup(b"Larkspire Pro", None)
    answer = groups.pmGetGroups()
    names = ctypes.string_at(answer).decode("cp1252")
    ctypes.CDLL(None).free(ctypes.c_void_p(answer))
    if names.splitlines() != ["Larkspire Pro"]:
        sys.exit(f"liblarkgroups.so made a group, and lists {names!r}.")
    print("liblarkgroups.so makes a group.")
    # Its box would wait for a user.
    print("liblarkcredits.so exports", ctypes.CDLL(folder / "liblarkcredits.so").ShowAnyAbout.__name__ + ".")


def main():
    build = pathlib.Path(sys.argv[1])
    for number in STOP_SIGNALS:
        signal.signal(number, give_up)
    os.environ.setdefault("QT_QPA_PLATFORM", "offscreen")
    with tempfile.TemporaryDirectory(prefix="lark-") as folder:
        subprocess.run(["cmake", "--install", build, "--prefix", folder], check=True, stdout=subprocess.DEVNULL)
        os.environ["LARK_HOME"] = folder
        try_programs(pathlib.Path(folder) / "bin")
        try_libraries(pathlib.Path(folder) / "bin")


main()
