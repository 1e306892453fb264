import { onScopeDispose } from 'vue'

/** Levels below this show as 0. */
const silenceDecibels = -60

/** Reports the node's level, 0 to 100, until the current scope ends. */
export function meter(node: AudioNode, interval: number, report: (volume: number) => void): void {
  // The window is longer than a report interval, so a short sound between two reports still shows.
  const analyser = new AnalyserNode(node.context, { fftSize: 16384 })
  const samples = new Float32Array(analyser.fftSize)
  node.connect(analyser)
  const timer = setInterval(() => {
    analyser.getFloatTimeDomainData(samples)
    const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length
    const level = 1 - (10 * Math.log10(power)) / silenceDecibels
    report(Math.round(100 * Math.min(Math.max(level, 0), 1)))
  }, interval)
  onScopeDispose(() => {
    clearInterval(timer)
    node.disconnect(analyser)
  })
}
