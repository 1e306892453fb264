// Electron starts this when it finds no program. That happens when an update was interrupted between its two
// renames, which leaves only the backup.
import { app } from 'electron'
import { renameSync } from 'node:fs'
import { join } from 'node:path'

const program = join(process.resourcesPath, 'app')
renameSync(`${program}.back`, program)
app.relaunch()
app.exit()
