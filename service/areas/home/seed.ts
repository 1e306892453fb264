/*
 * Fills a world with three system messages that nobody has seen or opened yet. Each gets a new id
 * and sets of its own, so reports on one don't touch the others.
 */
import type { World } from '../../core/world'
import { systemMessagesOf } from './notices'

export function seedNotices(world: World): void {
  // The last item of each message completes this address: news-1 gives a link ending in
  // ?page=news-1.
  const page = `https://${world.host}/web/?page=`
  const messages = [
    ['新学期功能上线', '课堂词云与分组作答已全面开放，欢迎体验。', 'news-1'],
    ['系统维护通知', '本周六 02:00 至 04:00 进行例行维护，期间无法开课。', 'news-2'],
    ['Office hours for teachers', 'Ask our team anything, every Wednesday at 3 pm.', 'news-3'],
  ] as const
  for (const [title, content, link] of messages) {
    const id = world.newId()
    systemMessagesOf(world).push({
      id,
      title,
      content,
      link: page + link,
      exposures: new Set(),
      hits: new Set(),
    })
  }
}
