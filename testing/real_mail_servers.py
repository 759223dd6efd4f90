#!/usr/bin/python3
"""Starts Dovecot (POP3, LMTP) and an SMTP server that hands all mail to it, in a folder of their own.

    real_mail_servers.py FOLDER

Prints the two ports, POP3 first, as soon as both servers answer. Ends both when its standard input ends
or a signal asks for it. The users are "ann" and "bob", both with the password "secret"; mail to any address goes
to its part before the "@".
"""

import grp
import os
import pwd
import signal
import smtplib
import socket
import subprocess
import sys
import time

from aiosmtpd.controller import Controller

DOVECOT = "/usr/sbin/dovecot"
USERS = ["ann", "bob"]
PASSWORD = "secret"
PATIENCE = 60  # seconds, for servers that start on a busy machine
# Each server would ask the network for this machine's name, which may take long.
HOST_NAME = "localhost"

CONFIG = """
base_dir = {folder}/run
state_dir = {folder}/run
log_path = {folder}/dovecot.log
protocols = pop3 lmtp
listen = 127.0.0.1
ssl = no
auth_mechanisms = plain login apop
auth_failure_delay = 0
default_internal_user = {server_user}
default_internal_group = {server_group}
default_login_user = {login_user}
default_vsz_limit = 1G
first_valid_uid = 1
mail_fsync = never
service pop3-login {{
  chroot =
  inet_listener pop3 {{
    port = {pop_port}
  }}
  inet_listener pop3s {{
    port = 0
  }}
}}
service anvil {{
  chroot =
  # Wrong passwords are answered at once.
  unix_listener anvil-auth-penalty {{
    mode = 0
  }}
}}
service lmtp {{
  unix_listener {folder}/lmtp {{
    mode = 0666
  }}
}}
"""

# Debian 12 has Dovecot 2.3.
ACCOUNTS_2_3 = """
disable_plaintext_auth = no
mail_location = maildir:~/Maildir
passdb {{
  driver = passwd-file
  args = scheme=PLAIN {folder}/users
}}
userdb {{
  driver = static
  args = uid={mail_user} gid={mail_group} home={folder}/mail/%n allow_all_users=yes
}}
"""

# Its version must stand before all other settings.
ACCOUNTS_2_4 = """
dovecot_config_version = 2.4.0
dovecot_storage_version = 2.4.0
auth_allow_cleartext = yes
mail_driver = maildir
mail_path = ~/Maildir
passdb passwd-file {{
  passwd_file_path = {folder}/users
  default_password_scheme = PLAIN
}}
userdb static {{
  allow_all_users = yes
  fields {{
    uid = {mail_user}
    gid = {mail_group}
    home = {folder}/mail/%{{user | username}}
  }}
}}
"""


def reserve_port():
    """A socket whose port nobody else gets as long as it lives. Servers can listen there: they reuse addresses."""
    holder = socket.socket()
    holder.setsockopt(socket.SOL_SOCKET, socket.SO_REUSEADDR, 1)
    holder.bind(("127.0.0.1", 0))
    return holder


def accounts():
    """Who the servers run as: users of their own when root starts them, as in a container, else the caller."""
    if os.getuid() == 0:
        mail = pwd.getpwnam("nobody")
        return dict(server_user="dovecot", server_group="dovecot", login_user="dovenull",
                    mail_user=mail.pw_uid, mail_group=mail.pw_gid)
    user = pwd.getpwuid(os.getuid()).pw_name
    return dict(server_user=user, server_group=grp.getgrgid(os.getgid()).gr_name, login_user=user,
                mail_user=os.getuid(), mail_group=os.getgid())


def start_dovecot(folder, pop_port):
    who = accounts()
    os.chmod(folder, 0o755)
    os.makedirs(folder + "/mail", exist_ok=True)
    os.chown(folder + "/mail", who["mail_user"], who["mail_group"])
    with open(folder + "/users", "w") as users:
        users.writelines(f"{user}:{PASSWORD}\n" for user in USERS)
    version = subprocess.run([DOVECOT, "--version"], check=True, capture_output=True, text=True).stdout
    dialect = ACCOUNTS_2_3 if version.startswith("2.3.") else ACCOUNTS_2_4
    with open(folder + "/dovecot.conf", "w") as config:
        config.write((dialect + CONFIG).format(folder=folder, pop_port=pop_port, **who))
    return subprocess.Popen([DOVECOT, "-F", "-c", folder + "/dovecot.conf"], stdin=subprocess.DEVNULL,
                            start_new_session=True,
                            env=os.environ | {"DOVECOT_HOSTNAME": HOST_NAME, "DOVECOT_HOSTDOMAIN": HOST_NAME})


class HandToDovecot:
    def __init__(self, socket_path):
        self.socket_path = socket_path

    async def handle_DATA(self, server, session, envelope):
        with smtplib.LMTP(self.socket_path, local_hostname=HOST_NAME) as lmtp:
            for recipient in envelope.rcpt_tos:  # LMTP answers for each, and smtplib reads one answer
                lmtp.sendmail(envelope.mail_from, recipient, envelope.original_content)
        return "250 taken"


def wait_for(port, server):
    end = time.monotonic() + PATIENCE
    while time.monotonic() < end:
        if server.poll() is not None:
            sys.exit("dovecot ended: see its log")
        try:
            with socket.create_connection(("127.0.0.1", port), timeout=10) as connection:
                if connection.recv(3) == b"+OK":
                    return
        except OSError:
            pass
        time.sleep(0.05)
    sys.exit("dovecot doesn't answer")


def main():
    folder = os.path.abspath(sys.argv[1])
    os.umask(0o022)  # the servers' own users read what is made here
    reserved = [reserve_port(), reserve_port()]
    pop_port, smtp_port = (holder.getsockname()[1] for holder in reserved)
    signal.signal(signal.SIGTERM, lambda *_: sys.exit())
    dovecot = start_dovecot(folder, pop_port)
    smtp = Controller(HandToDovecot(folder + "/lmtp"), hostname="127.0.0.1", port=smtp_port, ready_timeout=PATIENCE,
                      server_hostname=HOST_NAME)
    try:
        wait_for(pop_port, dovecot)
        smtp.start()
        print(pop_port, smtp_port, flush=True)
        sys.stdin.read()
        smtp.stop()
    finally:
        if dovecot.poll() is None:
            os.killpg(dovecot.pid, signal.SIGKILL)  # its own way to end takes a second
        dovecot.wait()


main()
