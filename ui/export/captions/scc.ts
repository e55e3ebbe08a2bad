import { dropsFrameNumbers, exactFrameRate, frameNumber, frameTimecode } from '@/common/time'
import type { CaptionCue } from './cues'
import { changesScreen, line21, withParity } from './line21'
import type { BytePair } from './line21Text'

/** Line 21 belongs to television with 30 pictures a second, or a thousandth fewer where the film has such a rate, too. */
const lineRateOf = (fps: number) => (exactFrameRate(fps) % 1 ? 29.97 : 30)

export function buildSccText(cues: readonly CaptionCue[], fps = 30): string {
  const rate = lineRateOf(fps)
  const lines: string[] = []
  let last: { picture: number; pair: BytePair } | undefined
  for (const [picture, pair] of line21(cues, (seconds) => frameNumber(seconds, rate))) {
    const bytes = pair.map((byte) => withParity(byte).toString(16).padStart(2, '0')).join('')
    // Some readers take the time of a line for all that it changes on the screen.
    const goesOn = last?.picture === picture - 1 && (pair === last.pair || !changesScreen(pair))
    if (goesOn) lines.push(`${lines.pop()} ${bytes}`)
    else lines.push(`${frameTimecode(picture, rate, dropsFrameNumbers(rate))}\t${bytes}`)
    last = { picture, pair }
  }
  return `${['Scenarist_SCC V1.0', ...lines].join('\n\n')}\n`
}
