import { isScreening } from '../windows/slide-show'
import { powerPointScript } from './power-point-script'

/** The file whose show begins. The teacher may save it for the first time, or under another name, while it shows. */
export class ShownFile {
  /** PowerPoint's full name of it, empty if that is unknown, and the names of all that are open. */
  private names: Promise<[string, string[]]> = Promise.all([
    powerPointScript.getActivePresentation(),
    powerPointScript.getPresentations(),
  ])

  name = async (): Promise<string> => (await this.names)[0]

  /** Looks whether it has another name by now. */
  followName(): Promise<string> {
    this.names = this.names.then(async ([name, all]) => {
      const open = await powerPointScript.getPresentations()
      if (open.includes(name)) return [name, open]
      const added = open.filter(one => !all.includes(one))
      // With several new names, others may have been opened meanwhile.
      return added.length === 1 && isScreening() ? [added[0]!, open] : [name, all]
    })
    return this.name()
  }
}
