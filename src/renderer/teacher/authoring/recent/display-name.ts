interface File {
  name: string
  path: string
}

/** The presentation's name without its folder, with the extension of its path. */
export function displayName({ name, path }: File, isWindows: boolean): string {
  const file = isWindows ? name.slice(name.lastIndexOf('\\') + 1) : name
  const extension = path.includes('.') ? path.slice(path.lastIndexOf('.')) : '.pptx'
  return file.replace(/\..*/s, '') + extension
}
