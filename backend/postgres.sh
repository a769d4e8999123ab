#!/bin/sh
# Runs PostgreSQL for as long as the program lives that started this: once that is gone, however it ended, nobody
# holds the other end of the input. Says when the server is ready.
set -e
programs=$1 folder=$2 data=$3 options=$4
trap 'rm -rf "$folder"' EXIT
export LC_ALL=C
[ -e "$data/PG_VERSION" ] ||
  "$programs/initdb" --pgdata="$data" --username=postgres --auth=trust --no-sync --no-instructions \
    --encoding=UTF8 --locale-provider=icu --icu-locale=en >"$folder/log"
# An earlier one may still be stopping.
seconds=0
while [ $seconds -lt 15 ] && "$programs/pg_ctl" --pgdata="$data" status >/dev/null 2>&1; do
  seconds=$((seconds + 1))
  sleep 1
done
# It is reached through its folder alone.
"$programs/pg_ctl" --pgdata="$data" --log="$folder/log" --wait --silent start \
  --options="-c listen_addresses= -c unix_socket_directories='$folder' $options" ||
  { cat "$folder/log" >&2; exit 1; }
echo ready
cat >/dev/null
"$programs/pg_ctl" --pgdata="$data" --mode=fast --silent stop
