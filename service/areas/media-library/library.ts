/*
 * Holds a fixed catalogue of media and generates their files with ffmpeg. `ensureMedia` finds the
 * entry, has the file made if the storage holds nothing under its key, and returns the entry once
 * the file is there. The storage alone remembers what has been made, so a file that disappears
 * from it is generated again at the next request.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { ServiceError } from '../../core/errors'
import type { Storage } from '../../storage/storage'

interface Media {
  title: string
  course: string
  chapter: string
  lecturer: string
  college: string
  key: string
  type: string
  /** The ffmpeg filter graph that generates it, and the output options. */
  source: string
  /**
   * Split at the spaces before it reaches ffmpeg, so no option may contain one. `source` is passed
   * whole.
   */
  output: string
}

/**
 * ffmpeg writes to a pipe and cannot go back to fill in an index, so the MP4 has to be fragmented.
 */
const mp4 = '-c:v libx264 -preset ultrafast -pix_fmt yuv420p -movflags frag_keyframe+empty_moov -f mp4'
const physics = { course: '大学物理', lecturer: '陈志远', college: '云岭大学' }

/**
 * Each `key` must be unique, because an entry whose key is already stored is not generated. In the
 * first video the mass starts at 280, is at 480 after 0.5 s and at 80 after 1.5 s, one swing in 2
 * s.
 */
const library = new Map<string, Media>([
  [
    '1001',
    {
      ...physics,
      title: '弹簧振子的运动',
      chapter: '第七讲 机械振动',
      key: 'media/oscillator.mp4',
      type: 'video/mp4',
      source:
        'color=0x12355b:640x360:r=10:d=20,drawgrid=w=40:h=40:c=white@0.15,drawbox=40:220:560:4:white:fill[room];' +
        'color=0xffb703:80x80:r=10:d=20[mass];[room][mass]overlay=280+200*sin(PI*t):140',
      output: mp4,
    },
  ],
  [
    '1002',
    {
      ...physics,
      title: '音叉 440 Hz',
      chapter: '第八讲 声波',
      key: 'media/fork.mp3',
      type: 'audio/mpeg',
      source: 'sine=440:d=8',
      output: '-f mp3',
    },
  ],
  [
    '1003',
    {
      title: 'Cellular automata',
      course: 'Computing for Scientists',
      chapter: 'Week 3: Simple rules',
      lecturer: 'Emma Clarke',
      college: 'Yunling University',
      key: 'media/automaton.mp4',
      type: 'video/mp4',
      source:
        'life=s=160x90:r=10:ratio=0.3:life_color=0xffb703:death_color=0x12355b,scale=640:360:flags=neighbor,trim=duration=20',
      output: mp4,
    },
  ],
])

const isVideo = ({ type }: Media) => type.startsWith('video/')

/** What the course list shows. */
export const courseMedia = () =>
  [...library].map(([id, media]) => {
    const { title, course, lecturer } = media
    return { id, title, course, lecturer, isVideo: isVideo(media) }
  })

/** Generates the file when it is first asked for. Returns undefined for an unknown id. */
export async function ensureMedia(
  storage: Storage,
  id: string,
): Promise<(Media & { isVideo: boolean }) | undefined> {
  const media = library.get(id)
  if (media && !storage.find(media.key)) await generate(storage, media)
  return media && { ...media, isVideo: isVideo(media) }
}

async function generate(storage: Storage, { key, type, source, output }: Media): Promise<void> {
  const ffmpeg = spawn('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, ...output.split(' '), '-'], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // The output must be read while ffmpeg runs, or it would stall on a full pipe. If ffmpeg cannot
  // be started at all, `once` rejects with its error.
  const [object, [code]] = await Promise.all([storage.receive(ffmpeg.stdout, type), once(ffmpeg, 'close')])
  if (code !== 0) throw new ServiceError(500, '转码失败')
  // Two early requests can both find the file missing and generate it. The later one to finish
  // sees the key taken and drops its own copy.
  if (storage.find(key)) await storage.drop(object)
  else storage.store(key, object)
}
