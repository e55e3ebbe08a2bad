/** Gives on the lines of what a program writes, which comes in any pieces; blank ones are left out. */
export function lineReader(onLine: (line: string) => void) {
  let rest = ''
  return (chunk: Buffer | string) => {
    const lines = (rest + chunk).split(/[\r\n]+/)
    rest = lines.pop()!
    for (const line of lines) if (line) onLine(line)
  }
}
