/** Digital pens, and the base station of the answer devices. */
export default {
  date: '{day} {weekday}',
  endExercise: '结束练习',
  exerciseFailed: '练习未能开始，请结束练习后重试',
  noDevice: '未检测到点阵笔设备',
  stationTitle: '答题器设置',
  stationIntro: '请按以下步骤完成基站连接设置',
  stationConnect: '1、答题器基站接通电源，并连接到电脑',
  stationAuthorize: '2、授权配置基站网络',
  stationNote: '(如提示需要管理员权限，请点击确定）',
  connected: '已连接',
  notConnected: '未连接',
  checking: '检测中',
  check: '检测',
  authorized: '已授权',
  notAuthorized: '未授权',
  authorize: '授权',
}
