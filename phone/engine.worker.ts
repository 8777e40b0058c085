// Brings every part of the core into the phone's engine.
const parts = import.meta.glob(['../core/**/*.ts', '!../core/**/*.test.ts', '!../core/**/*.computer.ts']);
await Promise.all(Object.values(parts).map((load) => load()));
