import type { ChosenFile } from '@/shared/channels/courseware'
import { coursewareKind } from '@/shared/courseware-file'
import { access, constants } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { choosePath } from '../choose-path'
import { copyCourseware, removeCopiesAfterLessons, serveCourseware } from '../courseware-copies'
import { answer } from './answer'

const filters = [{ name: 'PowerPoint, PDF', extensions: ['ppt', 'pptx', 'ppsx', 'pdf'] }]

export function answerCourseware(): void {
  let lastFolder: string | undefined
  removeCopiesAfterLessons()
  answer('copy-courseware', copyCourseware, true)

  answer(
    'choose-courseware',
    async ({ title }, sender) => {
      const path = await choosePath(sender, {
        title,
        defaultPath: lastFolder,
        filters,
        properties: ['openFile'],
      })
      if (!path) return null
      lastFolder = dirname(path)
      return readChosenFile(path)
    },
    null,
  )
}

async function readChosenFile(path: string): Promise<ChosenFile> {
  const file = { name: basename(path), path }
  try {
    await access(path, constants.R_OK)
    const isPdf = coursewareKind(path) === 'pdf'
    return { ...file, isReadable: true, ...(isPdf && { url: serveCourseware(path) }) }
  } catch (error) {
    console.error('[choose-courseware] exception:%s', error)
    return { ...file, isReadable: false }
  }
}
