import Danmaku from 'danmaku'

/** Private fields of the pinned version. `position` is the index of the first comment that has not started. */
interface History {
  comments: unknown[]
  _: { position: number }
}

/** The library keeps every comment, with its elements, and has no call to drop the played ones. */
export class DanmuRenderer extends Danmaku {
  override emit(comment: Parameters<Danmaku['emit']>[0]): this {
    const { comments, _: playback } = this as unknown as History
    comments.splice(0, playback.position)
    playback.position = 0
    super.emit(comment)
    return this
  }
}
