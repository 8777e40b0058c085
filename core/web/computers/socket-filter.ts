// Keeps a command from the sockets of other programs.

/**
 * By a socket that lies among the owner's files, a command could give orders to the program behind it, and none has to know where. So
 * the kernel makes it no socket of that kind. Each row of this filter is an operation, where to go on if it holds or doesn't, and a value.
 */
const NO_SOCKETS = [
  [0x20, 0, 0, 4],
  // 32-bit programs count in other ways.
  [0x15, 8, 0, 0x40000003],
  [0x15, 7, 0, 0x40000028],
  [0x20, 0, 0, 0],
  [0x35, 5, 0, 0x40000000],
  // io_uring_setup, by which one could be made, too
  [0x15, 4, 0, 425],
  // socket(AF_UNIX), by its number on Intel's and on all other processors
  [0x15, 1, 0, 41],
  [0x15, 0, 3, 198],
  [0x20, 0, 0, 16],
  [0x15, 0, 1, 1],
  // "Permission denied", or done
  [0x06, 0, 0, 0x5000d],
  [0x06, 0, 0, 0x7fff0000],
] as const;
const FILTER = NO_SOCKETS.flatMap(([operation, yes, no, value]) => [
  ...[operation, 0, yes, no],
  ...[0, 8, 16, 24].map((shift) => (value >>> shift) & 255),
]);
/** Starts the program that follows with this filter, as one of bubblewrap's options. */
export const WITHOUT_SOCKETS = `exec "$0" --seccomp 9 "$@" 9< <(printf '${FILTER.map((byte) => `\\x${byte.toString(16)}`).join('')}')`;
