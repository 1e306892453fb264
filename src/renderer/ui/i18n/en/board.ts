/** The students' boards of a problem that is answered on paper. */
export default {
  memberCount: '({count})',
  penNotConnected: 'The pen is not connected',
  noFreeBoard: 'No board is free',
  selectBoardFirst: 'Click the board to enlarge first',
  remove: 'Remove',
  exit: 'Exit',
  clearQuestion: 'A cleared answer cannot be recovered. Clear it?',
  cleared: 'Cleared',
  saveFailed: 'The comment could not be saved',
  stepBackFailed: 'The comment could not be undone',
}
