import type { Merged } from '@/shared/merged'

/** Joins the areas' tables. Unlike a spread, it throws for a name that two of them use. */
export function combine<Tables extends object[]>(...tables: Tables): Merged<Tables[number]> {
  const all = {}
  for (const table of tables) {
    const doubled = Object.keys(table).find(name => Object.hasOwn(all, name))
    if (doubled) throw new Error(`[store] "${doubled}" is defined twice`)
    Object.assign(all, table)
  }
  return all as Merged<Tables[number]>
}
