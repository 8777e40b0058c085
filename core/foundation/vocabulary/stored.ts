/** Data as its readers get it: an older Kelvo or a tool may have written it, so any field can be missing or wrong. */
export type Stored<Data> = { [Field in keyof Data]?: unknown };
