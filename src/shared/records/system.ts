interface Rectangle {
  x: number
  y: number
  width: number
  height: number
}

/** A display as the desktop shell lists it. */
export interface Display {
  id: number
  label?: string
  bounds: Rectangle
  workArea: Rectangle
  scaleFactor: number
}

/** When the client started, was ready and first showed itself, in milliseconds since the epoch. */
export interface StartupTimes {
  startupTime: number
  appReadyTime: number
  appShowTime: number
}

/** A line of the system's list of processes. */
export interface RunningProgram {
  line: string
  pname: string
  pid: string
}

export interface SystemInfo {
  /** Total memory in MB. */
  memory: number
  cpus: { model: string; speed: number; times: Record<string, number> }[]
}
