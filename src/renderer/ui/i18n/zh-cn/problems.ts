/** Problems, their results and the rush race. */
export default {
  collectFirst: '当前有题目正在作答中，请先收题',
  answered: '已作答',
  noData: '暂无数据',
  enlarge: '放大',
  shrink: '缩小',
  increase: '增加{unit}',
  decrease: '减少{unit}',
  rushCountdown: '倒计时',
  rushing: '抢答中...',
  rushNobody: '竟然没人抢答！！',
  rushAgain: '再来一次',
  rushNoDevices: '答题器无法使用，请检查设备连接',
}
