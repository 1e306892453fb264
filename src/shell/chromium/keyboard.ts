/** A key combination in X terms. */
export interface Keys {
  /**
   * The bits from `modifierBits`, combined with OR.
   */
  modifiers: number
  symbol: number
}

const modifierBits: Record<string, number> = {
  shift: 1,
  control: 4,
  ctrl: 4,
  commandorcontrol: 4,
  cmdorctrl: 4,
  alt: 8,
  option: 8,
  meta: 64,
  super: 64,
}

/**
 * `plus` needs a name because the character itself separates the parts of an accelerator.
 */
const symbols: Record<string, number> = {
  backspace: 0xff08,
  tab: 0xff09,
  enter: 0xff0d,
  return: 0xff0d,
  esc: 0xff1b,
  escape: 0xff1b,
  home: 0xff50,
  left: 0xff51,
  up: 0xff52,
  right: 0xff53,
  down: 0xff54,
  pageup: 0xff55,
  pagedown: 0xff56,
  end: 0xff57,
  insert: 0xff63,
  delete: 0xffff,
  space: 0x20,
  plus: 0x2b,
}

/** Parses an Electron accelerator, such as "CommandOrControl+Shift+l". */
export function readAccelerator(accelerator: string): Keys | undefined {
  // "CommandOrControl+Shift+l" leaves the key `l`, symbol 108, and the bits 4 and 1, which make 5.
  const parts = accelerator.toLowerCase().split('+')
  const key = parts.pop() ?? ''
  const bits = parts.map(part => modifierBits[part])
  // F1 to F24 have consecutive symbols from 0xffbe; a lone `f` has no digit and stays a letter.
  const functionKey = /^f([1-9]|1\d|2[0-4])$/.exec(key)?.[1]
  const symbol = functionKey
    ? 0xffbd + Number(functionKey)
    : (symbols[key] ?? (key.length === 1 ? key.codePointAt(0) : undefined))
  // One unknown modifier rejects the whole accelerator, rather than yielding a combination with
  // fewer keys.
  if (symbol === undefined || bits.includes(undefined)) return undefined
  return { modifiers: bits.reduce<number>((all, bit) => all | bit!, 0), symbol }
}
