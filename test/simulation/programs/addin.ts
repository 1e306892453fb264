/** PowerPoint with its add-in, as the stand-in plays them. */
export { Addin } from '../../../stand-ins/addin/addin'
export { PipeClient } from '../../../stand-ins/addin/pipe-client'
