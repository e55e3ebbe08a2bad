/** The names under which videos go to the gateway: each one once, and none with brackets, which its plans use. */
export function uniqueUploadNames(files: readonly (string | { name: string })[]): string[] {
  const names: string[] = []
  for (const file of files) {
    const given = typeof file === 'string' ? file : file.name
    const name = (given.split(/[\\/]/).at(-1) || 'target.mp4').replaceAll('[', '(').replaceAll(']', ')')
    const stem = name.replace(/(?<=.)\.[^.]*$/, '')
    let free = name
    for (let count = 2; names.includes(free); count++) free = `${stem} #${count}${name.slice(stem.length)}`
    names.push(free)
  }
  return names
}
