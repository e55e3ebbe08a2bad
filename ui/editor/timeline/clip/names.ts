/** The file that a clip plays, unless the clip is called like it, or by the beginning of a long name. */
export function fileBeside(title: string, file: string | undefined): string | null {
  const isBeginning = title.endsWith('…') && file?.startsWith(title.slice(0, -1).trimEnd())
  return !file || file === title || isBeginning ? null : file
}
