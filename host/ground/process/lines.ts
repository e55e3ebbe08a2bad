/** Gives on the lines of what a program writes, which comes in any pieces; blank ones and endless ones are left out. */
export function lineReader(
  onLine: (line: string) => void,
  longest = Number.POSITIVE_INFINITY,
  onTooLong = () => {},
) {
  let rest = ''
  return (chunk: Buffer | string) => {
    const lines = (rest + chunk).split(/[\r\n]+/)
    rest = lines.pop()!
    for (const line of lines) if (line.trim()) onLine(line.trim())
    if (rest.length <= longest) return
    rest = ''
    onTooLong()
  }
}
