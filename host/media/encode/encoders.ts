import { parseEncoders, smokeTestEncoder } from '../proxy/hardware'
import { programs, resolveFfmpegPath, runFfmpeg } from '../run/programs'

let advertised: Promise<Set<string>> | undefined

/** Whether this machine can drive an encoder: FFmpeg also lists those whose card or driver is missing. */
export async function supportsHardwareEncoder(encoder: string): Promise<boolean> {
  if (!programs.initialized) return false
  advertised ??= runFfmpeg(['-hide_banner', '-encoders']).then(parseEncoders)
  if (!(await advertised).has(encoder)) {
    console.log(`[FFmpeg] Hardware encoder ${encoder}: not compiled in`)
    return false
  }
  const works = await smokeTestEncoder(resolveFfmpegPath(), encoder)
  const verdict = works ? 'supported (smoke-tested)' : 'advertised but cannot run — missing driver/runtime'
  console.log(`[FFmpeg] Hardware encoder ${encoder}: ${verdict}`)
  return works
}
