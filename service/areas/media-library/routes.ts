import { deployment } from '@/shared/deployment'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import type { Storage } from '../../storage/storage'

interface Media {
  title: string
  key: string
  type: string
  /** The ffmpeg filter graph that generates it, and the output options. */
  source: string
  output: string
}

const library = new Map<string, Media>([
  [
    '1001',
    {
      title: '弹簧振子的运动',
      key: 'media/oscillator.mp4',
      type: 'video/mp4',
      source:
        'color=0x12355b:640x360:d=20,drawgrid=w=40:h=40:c=white@0.15,drawbox=40:220:560:4:white:fill[room];' +
        'color=0xffb703:80x80:d=20[mass];[room][mass]overlay=280+200*sin(PI*t):140',
      output: '-c:v libx264 -preset ultrafast -pix_fmt yuv420p -movflags frag_keyframe+empty_moov -f mp4',
    },
  ],
  [
    '1002',
    {
      title: '音叉 440 Hz',
      key: 'media/fork.mp3',
      type: 'audio/mpeg',
      source: 'sine=440:d=8',
      output: '-f mp3',
    },
  ],
])

/** The videos and audios that slides refer to by id. Each is generated when it is first asked for. */
export function mediaRoutes(routes: Router): void {
  routes.signedIn('GET', '/api/OVVideoInfo', async ({ service, text }) => {
    const media = await ensureMedia(service.storage, text('id'))
    if (!media) throw new ServiceError(404, '视频不存在')
    const URL = deployment.objectStorage.public + media.key
    const isVideo = media.type.startsWith('video/')
    return { URL, Title: media.title, ...(isVideo && { URLS: { quality10: [URL], quality20: [URL] } }) }
  })
}

/** Returns undefined for an unknown id. */
export async function ensureMedia(storage: Storage, id: string): Promise<Media | undefined> {
  const media = library.get(id)
  if (media && !storage.find(media.key)) await generate(storage, media)
  return media
}

async function generate(storage: Storage, { key, type, source, output }: Media): Promise<void> {
  const ffmpeg = spawn('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, ...output.split(' '), '-'], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const [object, [code]] = await Promise.all([storage.receive(ffmpeg.stdout, type), once(ffmpeg, 'close')])
  if (code !== 0) throw new ServiceError(500, '转码失败')
  if (storage.find(key)) await storage.drop(object)
  else storage.store(key, object)
}
