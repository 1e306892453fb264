export const chromiumShell = {} as unknown as typeof import('electron')
