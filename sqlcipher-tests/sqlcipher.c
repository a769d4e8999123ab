/* Runs the SQL of standard input on the named database, and prints every row. */
#define _GNU_SOURCE
#include <stdint.h>
#include <stdio.h>
#include "sqlite3.c" /* The phone's own SQLCipher, whose functions begin with "ex". */

static int print_row(void *unused, int columns, char **values, char **names) {
  for (int i = 0; i < columns; i++) printf("%s%s", i ? "|" : "", values[i] ? values[i] : "");
  putchar('\n');
  return 0;
}

int main(int count, char **arguments) {
  static char sql[65536];
  sqlite3 *database;
  char *error = 0;
  fread(sql, 1, sizeof sql - 1, stdin);
  if (count != 2 || exsqlite3_open(arguments[1], &database)) return 2;
  if (exsqlite3_exec(database, sql, print_row, 0, &error)) fprintf(stderr, "%s\n", error);
  return exsqlite3_close(database) || error;
}
