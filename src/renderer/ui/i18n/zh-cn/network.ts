/** The network check of the help page. */
export default {
  NetworkChecking: '网络检测中...',
  NetworkNormal: '当前网络一切正常',
  NetworkNotConnected: '网络未连接，请检查网络设置',
  NetworkError: '网络连接异常',
  RestartComputer: '网络重置成功, 请重新启动计算机',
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
