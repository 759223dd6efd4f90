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
    names = sorted(program.name for program in folder.glob("lark*"))
    started = [subprocess.Popen([folder / name], stdin=subprocess.DEVNULL, start_new_session=True) for name in names]
    try:
        time.sleep(TIME_TO_START)
        missing = set(names) - set(running(folder).values())
        if missing:
            sys.exit(f"Not running: {', '.join(missing)}.")
        end = time.monotonic() + TIME_TO_END
        told = set()
        while left := running(folder):
            if time.monotonic() > end:
                sys.exit(f"Not ended with the session: {', '.join(left.values())}.")
            for process in left.keys() - told:  # one may have started another just now
                tell(process, signal.SIGTERM)
            told |= left.keys()
            time.sleep(0.1)
        for name, process in zip(names, started):
            print(f"{name} starts, and ends with exit code {process.wait()}.")
    finally:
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
    os.environ.setdefault("QT_QPA_PLATFORM", "offscreen")
    with tempfile.TemporaryDirectory(prefix="lark-") as folder:
        subprocess.run(["cmake", "--install", build, "--prefix", folder], check=True, stdout=subprocess.DEVNULL)
        os.environ["LARK_HOME"] = folder
        try_programs(pathlib.Path(folder) / "bin")
        try_libraries(pathlib.Path(folder) / "bin")


main()
