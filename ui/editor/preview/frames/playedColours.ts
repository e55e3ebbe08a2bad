import type { InputVideoTrack } from 'mediabunny'

/** Below this many lines players take a video that names no colours for one of old television. */
const HD_LINES = 720
const GUESSED: readonly (string | null)[] = ['avc', 'hevc', 'vp8', 'vp9', 'av1']

const coloursOf = (name: 'bt709' | 'smpte170m') => ({ primaries: name, transfer: name, matrix: name })

/** Lets a track's pictures be decoded with the colours that a video element would show. */
export async function decodeAsPlayed(track: InputVideoTrack): Promise<void> {
  const config = await track.getDecoderConfig()
  const { primaries, transfer, matrix, fullRange } = config?.colorSpace ?? {}
  // Players don't heed a file that names only some of them.
  if (!config || (primaries && transfer && matrix) || !GUESSED.includes(track.codec)) return
  const lines = config.displayAspectHeight ?? config.codedHeight ?? HD_LINES
  // They take the newest kinds for that at any size, and decoders know it of small ones.
  const isNewest = track.codec === 'vp9' || track.codec === 'av1'
  const isTransparent = isNewest && (await track.canBeTransparent())
  if (isNewest && lines < HD_LINES && !isTransparent) return
  const guessed = coloursOf(isNewest || lines < HD_LINES ? 'smpte170m' : 'bt709')
  // What others shine through has a screen's colours, and is only stored as in television.
  const shown = isTransparent ? { ...coloursOf('bt709'), matrix: guessed.matrix } : guessed
  const colorSpace = { ...shown, fullRange: fullRange ?? false }
  track.getDecoderConfig = async () => ({ ...config, colorSpace })
}
