/** What the presentation program opens. */
// prettier-ignore
const presentationExtensions = ['ppt', 'pptx', 'pptm', 'pps', 'ppsx', 'ppsm', 'pot', 'potx', 'odp', 'dps']

const lastExtension = /\.([^.\\/]+)$/

/** Only the last extension counts, as it does for the system: "x.ppt.exe" is a program. */
export function coursewareKind(name: string): 'pdf' | 'presentation' | undefined {
  const extension = lastExtension.exec(name)?.[1]?.toLowerCase() ?? ''
  if (extension === 'pdf') return 'pdf'
  return presentationExtensions.includes(extension) ? 'presentation' : undefined
}

/** The title of a lesson that is taught from this file. */
export const coursewareTitle = (name: string): string => name.toLowerCase().replace(lastExtension, '')
