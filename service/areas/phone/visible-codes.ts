import { serverList } from '@/shared/service-constants'
import type { Edition } from '../../core/edition'
import type { Service } from '../../service'
import { runningLessons, type Lesson } from '../lessons/lessons'
import { signInOf } from '../sign-in/sign-in'

/** A QR code that a desktop client shows now. */
export interface VisibleCode {
  id: string
  picture: string
  /** What the code says: an address of the phone page. */
  address: string
  server: string
  /** Title of the lesson to join. A sign-in code has none. */
  lesson?: string
}

/** What the phone's camera could see, on all servers. */
export const visibleCodes = (service: Service): VisibleCode[] =>
  [...service.editions.values()].flatMap(edition => codesOf(service, edition))

function codesOf(service: Service, { world, sockets }: Edition): VisibleCode[] {
  const server = serverList.find(({ index }) => index === world.edition)?.name ?? world.host

  // A client long-polls for the code that it shows, and hangs up when it drops the code.
  const signIns = [...signInOf(world).qrCodes.values()]
    .filter(({ step, waiting }) => step === 'shown' && waiting.size > 0)
    .map(({ token }) => ({
      id: token,
      picture: `https://${world.host}/qr/sign-in/${token}.png`,
      address: service.phonePage(world, { scan: token }),
      server,
    }))

  const lessons = runningLessons(world).flatMap(lesson => {
    const code = sockets.presenter(lesson.id) && codeOnScreen(lesson)
    if (!code) return []
    return {
      id: lesson.id,
      picture: `https://${world.host}/qr/lesson/${code}.png`,
      address: service.phonePage(world, { join: code }),
      server,
      lesson: lesson.title,
    }
  })
  return [...signIns, ...lessons]
}

/** Of a dynamic code, the last one that the teacher's client fetched, while it is valid. */
function codeOnScreen({ dynamicCode, inviteCode, passingCodes }: Lesson): string | undefined {
  if (!dynamicCode) return inviteCode
  return [...passingCodes].findLast(([, validUntil]) => validUntil > Date.now())?.[0]
}
