import { delimiter, dirname, isAbsolute } from 'node:path'
import { resolveFfmpegPath, resolveFfprobePath } from '@/host/media'

/** Puts the folders of our own FFmpeg first: the backend calls it by its name. */
export function withOwnPrograms(env: NodeJS.ProcessEnv, log: (text: string) => void): NodeJS.ProcessEnv {
  const own = [resolveFfmpegPath(), resolveFfprobePath()].filter(isAbsolute).map((path) => dirname(path))
  if (own.length === 0) {
    log('no FFmpeg of our own; the backend takes the one of the search path')
    return env
  }
  // Some systems write the name in another way, and know only one of both.
  const name = Object.keys(env).find((key) => key.toUpperCase() === 'PATH') ?? 'PATH'
  return { ...env, [name]: [...new Set(own), env[name]].filter(Boolean).join(delimiter) }
}
