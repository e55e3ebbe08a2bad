/** Cuts text that comes in any pieces into lines; blank ones are left out. */
export function createLineReader(onLine: (line: string) => void, longest: number, onTooLong: () => void) {
  let rest = ''
  return (text: string) => {
    const lines = (rest + text).split('\n')
    rest = lines.pop()!
    for (const line of lines) {
      const trimmed = line.trim()
      if (trimmed) onLine(trimmed)
    }
    if (rest.length <= longest) return
    rest = ''
    onTooLong()
  }
}
