/** PowerPoint with its add-in, as the stand-in plays them. */
export { Addin } from '../../../stand-ins/addin/addin'
export { PipeClient } from '../../../stand-ins/addin/pipe-client'
export { MacAddin } from '../../../stand-ins/addin/mac/mac-addin'
export { runScript } from '../../../stand-ins/osascript/interpreter'
export { PowerPoint as ScriptedPowerPoint } from '../../../stand-ins/osascript/power-point'
