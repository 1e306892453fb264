/** The students' boards of a problem that is answered on paper. */
export default {
  memberCount: '({count}人)',
  penNotConnected: '点阵笔未连接',
  noFreeBoard: '空画板不足',
  selectBoardFirst: '请先点击选择需要放大展示的展板',
  remove: '移除',
  exit: '退出',
  clearQuestion: '作答内容清空后无法找回，是否清空？',
  cleared: '删除成功',
  saveFailed: '数据保存失败',
  stepBackFailed: '回退失败',
}
