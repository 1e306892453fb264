/** The network check of the help page. */
export default {
  NetworkChecking: 'Network testing in progress...',
  NetworkNormal: 'All is well with the network.',
  NetworkNotConnected: 'Network not connected, please check settings',
  NetworkError: 'Network connection anomaly',
  RestartComputer: 'The network reset was successful, please reboot your computer.',
  NetworkTest: 'NetworkTest',
  StartTest: 'StartTest',
  Recheck: 'Recheck',
  ResetNetwork: 'ResetNetwork',
  NetworkPerm: 'NetworkPerm',
  NetworkConnection: 'NetworkConnection',
  ServerConnection: 'ServerConnection',
  TimeConsuming: 'TimeConsuming',
  AskForHelp: 'AskForHelp',
}
