#!/bin/sh
# Runs PostgreSQL in a folder for as long as the program lives that started this: once that is gone, however it
# ended, nobody holds the other end of the input. Says when the server is ready.
set -e
programs=$1 folder=$2
trap 'rm -rf "$folder"' EXIT
export LC_ALL=C
"$programs/initdb" --pgdata="$folder/data" --username=postgres --auth=trust --no-sync --no-instructions \
  --encoding=UTF8 --locale-provider=icu --icu-locale=en >"$folder/log"
# It may forget all when the machine stops, and is reached through its folder alone.
"$programs/pg_ctl" --pgdata="$folder/data" --log="$folder/log" --wait --silent start \
  --options="-c listen_addresses= -c unix_socket_directories='$folder' -c fsync=off -c synchronous_commit=off -c full_page_writes=off -c max_connections=300" ||
  { cat "$folder/log" >&2; exit 1; }
echo ready
cat >/dev/null
"$programs/pg_ctl" --pgdata="$folder/data" --mode=immediate --silent stop
