/** Digital pens, and the base station of the answer devices. */
export default {
  date: '{weekday}, {day}',
  endExercise: 'End Exercise',
  exerciseFailed: 'The exercise could not be started. End it and try again.',
  noDevice: 'No digital pen device was found',
  stationTitle: 'Answer Devices',
  stationIntro: 'Follow these steps to connect the base station.',
  stationConnect: '1. Power the base station and connect it to this computer',
  stationAuthorize: '2. Authorize the setup of its network',
  stationNote: '(If you are asked for administrator rights, click Yes.)',
  connected: 'Connected',
  notConnected: 'Not connected',
  checking: 'Checking',
  check: 'Check',
  authorized: 'Authorized',
  notAuthorized: 'Not authorized',
  authorize: 'Authorize',
}
