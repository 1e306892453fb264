/** The network check of the help page. */
export default {
  NetworkChecking: 'Network testing in progress...',
  NetworkNormal: 'All is well with the network.',
  NetworkNotConnected: 'Network not connected, please check settings',
  NetworkError: 'Network connection anomaly',
  RestartComputer: 'The network reset was successful, please reboot your computer.',
  NetworkTest: 'Network Test',
  StartTest: 'Start',
  Recheck: 'Retest',
  ResetNetwork: 'Reset the network',
  NetworkPerm: 'Network permissions',
  NetworkConnection: 'Network connectivity',
  ServerConnection: 'Server connectivity',
  TimeConsuming: 'Time taken for connection',
  AskForHelp: 'Help',
}
