/*
 * Describes a frameless window of fixed size that shows the teacher page's thank route.
 */
import { windowModule } from './window-module'

export const creditsWindow = windowModule({
  name: 'thank',
  key: 'thank',
  devTools: 'CommandOrControl+Shift+T',
  window: () => ({ width: 516, height: 640, frame: false, resizable: false, autoHideMenuBar: true }),
  address: () => ({ page: 'teacher', route: 'thank' }),
})
