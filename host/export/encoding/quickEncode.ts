import type { EncoderChoice } from './wysiwygEncode'

/** How much finer the quick settings must be to look as good as these presets. */
const FINER: Record<string, number> = { superfast: 0, veryfast: 0, faster: 2, fast: 2, medium: 2 }

const optionIn = (args: readonly string[], name: string) => args[args.indexOf(name) + 1]

/**
 * Several windows draw while their pictures are encoded, so every saved moment of the encoder counts: the same
 * likeness takes half the time of "veryfast" and a fifth of "medium", for films that are up to a sixth larger.
 */
export function quickened({ codec, encoderArgs, ...choice }: EncoderChoice): EncoderChoice {
  const finer =
    codec === 'libx264' && encoderArgs?.includes('-crf')
      ? FINER[optionIn(encoderArgs, '-preset') ?? '']
      : undefined
  if (finer === undefined) return { codec, encoderArgs, ...choice }
  const crf = Math.max(0, Number(optionIn(encoderArgs!, '-crf')) - finer)
  return {
    ...choice,
    codec,
    encoderArgs: [
      ...['-preset', 'superfast', '-crf', `${crf}`, '-x264-params', 'rc-lookahead=10:mbtree=1'],
      ...['-pix_fmt', 'yuv420p', '-threads', '1'],
    ],
  }
}
