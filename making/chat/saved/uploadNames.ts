/** The names under which videos go to the gateway: each one once, and none with brackets, which its plans use. */
export function uniqueUploadNames(files: readonly (string | { name: string })[]): string[] {
  const counts = new Map<string, number>()
  return files.map((file) => {
    const given = typeof file === 'string' ? file : file.name
    const name = (given.split(/[\\/]/).at(-1) || 'target.mp4').replaceAll('[', '(').replaceAll(']', ')')
    const count = (counts.get(name) ?? 0) + 1
    counts.set(name, count)
    if (count === 1) return name
    const dot = name.lastIndexOf('.')
    const stem = dot > 0 ? name.slice(0, dot) : name
    return `${stem} #${count}${name.slice(stem.length)}`
  })
}
