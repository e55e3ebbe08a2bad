import { stat } from 'node:fs/promises'
import { basename, isAbsolute } from 'node:path'

/** The files that FFmpeg or FFprobe would read. */
function inputsOf(program: string, args: readonly string[]): readonly string[] {
  const [name] = /^ff(mpeg|probe)/.exec(basename(program).toLowerCase()) ?? []
  if (!name) return []
  return args.filter((arg, i) => isAbsolute(arg) && (name === 'ffprobe' || args[i - 1] === '-i'))
}

/** A named pipe among what a program would read: it would wait for ever, and whatever waits for it, too. */
export async function pipeAmong(program: string, args: readonly string[]): Promise<string | undefined> {
  for (const path of inputsOf(program, args)) if ((await stat(path).catch(() => null))?.isFIFO()) return path
}
