import { basename } from 'node:path'

const READS = ['-protocol_whitelist', 'file,pipe,fd,crypto,data']

/** A project may come from elsewhere: FFmpeg would call any address that it names in the place of a file. */
export function onlyFiles(program: string, args: readonly string[]): readonly string[] {
  const name = basename(program).toLowerCase()
  if (name.startsWith('ffprobe')) return [...READS, ...args]
  if (!name.startsWith('ffmpeg')) return args
  return args.flatMap((arg) => (arg === '-i' ? [...READS, arg] : [arg]))
}
