/** Turns a union of tables, one for each area, into one table with the entries of all. */
export type Merged<Tables> = (Tables extends unknown ? (table: Tables) => void : never) extends (
  all: infer All,
) => void
  ? { [Key in keyof All]: All[Key] }
  : never
