/** The network check of the help page. */
export default {
  NetworkChecking: '网络检测中...',
  NetworkNormal: '当前网络一切正常',
  NetworkNotConnected: '网络未连接，请检查网络设置',
  NetworkError: '网络连接异常',
  RestartComputer: '网络重置成功, 请重新启动计算机',
  NetworkTest: '网络检测',
  StartTest: '开始检测',
  Recheck: '重新检测',
  ResetNetwork: '重置网络',
  NetworkPerm: '网络权限',
  NetworkConnection: '网络连接情况',
  ServerConnection: '服务器连接情况',
  TimeConsuming: '连接耗时',
  AskForHelp: '寻求帮助',
}
