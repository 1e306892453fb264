/** A failure injected into the next calls of a path. */
export interface Fault {
  /** The path, or its beginning followed by an asterisk. */
  path: string
  /** Without one the path fails on all hosts. */
  host?: string
  /** Only requests whose user agent contains this text, such as "Mozilla" for the client's pages. */
  agent?: string
  times: number
  /** Affects only every nth request. */
  every?: number
  /** Refuse with this HTTP status or reply code, answer late, or hang up. */
  status?: number
  code?: number
  delayMs?: number
  drop?: boolean
}

export class Faults {
  private list: (Fault & { seen?: number })[] = []

  add(fault: Fault): void {
    this.list.push(fault)
  }

  get pending(): readonly Fault[] {
    return this.list
  }

  clear(): void {
    this.list = []
  }

  /** Returns the first matching fault and uses it up once. */
  take({ host, path }: { host: string; path: string }, agent = ''): Fault | undefined {
    const isMeant = (wanted: string) =>
      wanted.endsWith('*') ? path.startsWith(wanted.slice(0, -1)) : path === wanted
    const fault = this.list.find(fault => {
      const isHit = isMeant(fault.path) && (fault.host ?? host) === host && agent.includes(fault.agent ?? '')
      if (isHit) fault.seen = (fault.seen ?? 0) + 1
      return isHit && fault.seen! % (fault.every ?? 1) === 0
    })
    if (fault && --fault.times <= 0) this.list = this.list.filter(one => one !== fault)
    return fault
  }
}
