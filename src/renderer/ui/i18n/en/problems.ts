/** Problems, their results and the rush race. */
export default {
  collectFirst: 'A problem is still being answered. Collect it first.',
  answered: 'Answered',
  noData: 'No data',
  enlarge: 'Enlarge',
  shrink: 'Shrink',
  increase: 'Increase ({unit})',
  decrease: 'Decrease ({unit})',
  rushCountdown: 'Countdown',
  rushing: 'Go!',
  rushNobody: 'Nobody buzzed in!',
  rushAgain: 'Once more',
  rushNoDevices: 'The answer devices are not available. Please check their connection.',
}
