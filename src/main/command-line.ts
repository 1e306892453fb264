import type { FromMacAddin } from '@/shared/addin-messages'
import { packageManifest } from '@/shared/manifest'
import type { Platform } from '@/shared/platform'
import type { LaunchSource } from './lumo'

const isDeepLink = (item: string) => packageManifest.schemes.some(scheme => item.startsWith(`${scheme}://`))

export interface Launch {
  from: LaunchSource
  /** Messages that the macOS add-in passed on the command line. */
  addinQueue: FromMacAddin[]
}

export function readCommandLine(items: readonly string[], platform: Platform): Launch {
  const from = items.includes('from=addin') ? 'addin' : undefined
  if (platform !== 'darwin') return { from, addinQueue: [] }

  const addinQueue: FromMacAddin[] = []
  for (const item of items) {
    if (item === 'from=macAddin') addinQueue.push({ op: 'helloexe' })
    else if (item.startsWith('op=')) addinQueue.push(readMessage(item.slice('op='.length)))
  }
  return { from: from ?? (items.includes('from=macAddin') ? 'macAddin' : undefined), addinQueue }
}

/** "newlesson,title=T,path=P"; a piece that is not a key with a value is dropped. */
function readMessage(text: string): FromMacAddin {
  const [op = '', ...pieces] = text.split(',')
  const fields = pieces.map(piece => piece.split('=')).filter(parts => parts.length === 2)
  return { ...Object.fromEntries(fields), op }
}

/** Parses the command line of a second instance (Windows). */
export function readSecondStart(items: readonly string[]): { deepLink: string | null; relaunch: boolean } {
  return {
    deepLink: items.find(isDeepLink) ?? null,
    // Any web page can write a link.
    relaunch: items.some(item => !isDeepLink(item) && item.includes('--relaunch=addin')),
  }
}

/**
 * A relaunch drops the add-in's arguments: "from=addin" would keep its window
 * hidden, and a message or a link in the command line has been handled already.
 */
export function relaunchArguments(argv: readonly string[]): string[] {
  const isHandled = (item: string) => /^(from|op)=/.test(item) || isDeepLink(item)
  return argv.slice(1).filter(item => !isHandled(item))
}
