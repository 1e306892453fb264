/*
 * Measures how busy the computer and the client are, as whole percentages for the progress reports
 * of a live push. Each meter keeps the processor times of its last measurement and compares the
 * new ones with them, and gives out the same answer again until it is too old.
 */
import type { PushProgress } from '@/shared/channels/live-push'
import { app } from '@/shell'
import { cpus, freemem, totalmem } from 'node:os'

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)
/**
 * Without the check, two equal readings would divide by zero and give NaN.
 */
const percent = (part: number, whole: number) => (whole > 0 ? Math.round((100 * part) / whole) : 0)

function processorTimes() {
  const times = cpus().map(cpu => cpu.times)
  const busy = sum(times.map(({ user, nice, sys, irq }) => user + nice + sys + irq))
  return { busy, all: busy + sum(times.map(({ idle }) => idle)) }
}

/** Asking the system takes milliseconds, so an answer is kept this long. */
const period = 1800

/** Returns a function that tells the recent load. */
export function usageMeter(): () => PushProgress['usage'] {
  let before = processorTimes()
  let latest: { time: number; usage: PushProgress['usage'] } | undefined

  function measure(): PushProgress['usage'] {
    const now = processorTimes()
    const cpu = percent(now.busy - before.busy, now.all - before.all)
    // The next load then covers the time since this measurement only: 300 busy of 1,200 passed
    // gives 25.
    before = now
    const own = app.getAppMetrics()
    return {
      cpu_total_usage: cpu,
      cpu_app_usage: Math.round(sum(own.map(({ cpu }) => cpu.percentCPUUsage))),
      memory_total_usage: percent(totalmem() - freemem(), totalmem()),
      memory_app_usage: percent(1024 * sum(own.map(({ memory }) => memory.workingSetSize)), totalmem()),
    }
  }

  return () => {
    const time = performance.now()
    if (!latest || time - latest.time > period) latest = { time, usage: measure() }
    return latest.usage
  }
}
