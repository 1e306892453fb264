import { lessonText } from '@/shared/addin-records'
import { teaches } from '@/shared/constants'
import type { ToMacAddin } from '@/shared/addin-messages'
import { readdir } from 'node:fs/promises'
import { lumo } from '../lumo'
import { escapedUser } from './escaped-json'
import { documentsFolder } from './places'
import { powerPointScript } from './power-point-script'
import { reportRefusal } from './to-windows'

type Hello = Pick<ToMacAddin<'hello'>, 'configindex' | 'lang' | 'user' | 'lesson'>

/** Tells the add-in which server, language, user and lesson the client has. */
export function helloEXE(hello: Hello): void {
  // macOS asks for permission when PowerPoint's folder is first read. Later a slide show would cover the question.
  void readdir(documentsFolder()).catch(({ code }: NodeJS.ErrnoException) => {
    if (code === 'EPERM') reportRefusal('pictures')
  })
  const icons = `${documentsFolder()}icons/`
  // PowerPoint may be busy with the hello before. When it takes this one, another lesson may have begun.
  let isLate = false
  setTimeout(() => (isLate = true))
  powerPointScript.macro('HelloEXE', () => {
    const { configindex, lang = 'zh-CN', user, lesson = '' } = isLate ? currentHello() : hello
    return [configindex, lang, icons, user ? escapedUser(user) : '', lesson]
  })
}

function currentHello(): Hello {
  const { serverInfo, normalSet, user, lesson, role, auth } = lumo.store.state
  return {
    configindex: serverInfo.index ?? 0,
    lang: normalSet.lang === 'en' ? 'en-US' : 'zh-CN',
    ...(user && { user: JSON.stringify(user) }),
    ...(lesson?.lessonId && teaches(role) && { lesson: lessonText(lesson, auth) }),
  }
}

/** The hello of the main process, which needs no page. */
export const sayHello = (): void => helloEXE(currentHello())
