interface File {
  name: string
  path: string
}

const extension = /\.[a-z]{3,4}$/i

/** The presentation's name without its folder, with the extension of its path. */
export function displayName({ name, path }: File, isWindows: boolean): string {
  const file = isWindows ? name.slice(name.lastIndexOf('\\') + 1) : name
  return file.replace(extension, '') + (extension.exec(path)?.[0] ?? '.pptx')
}
