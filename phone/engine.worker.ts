// Brings every part of the core and its API into the phone's engine.
const parts = import.meta.glob([
  '../{core,api}/**/*.ts',
  '!../core/foundation/platform/*.computer.ts',
  '!../**/*.test.ts',
]);
await Promise.all(Object.values(parts).map((load) => load()));
