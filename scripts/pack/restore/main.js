// Electron starts this when it finds no program. Then an update was cut off at the worst moment, and the
// program lies under its backup's name.
import { app } from 'electron'
import { renameSync } from 'node:fs'
import { join } from 'node:path'

const program = join(process.resourcesPath, 'app')
renameSync(`${program}.back`, program)
app.relaunch()
app.exit()
