/** Runs a function as a worker's script. It must use nothing from its module. */
export function inlineWorker(main: () => void): Worker {
  const url = URL.createObjectURL(new Blob([`(${String(main)})()`], { type: 'text/javascript' }))
  const worker = new Worker(url)
  URL.revokeObjectURL(url)
  return worker
}
