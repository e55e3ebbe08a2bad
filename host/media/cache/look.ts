import { decoderArgs, photographed, readFrom, readTraits } from '../footage'

/** Reads a small picture of a video, in the colours and the shape in which the monitor shows it. */
export async function smallPicture(path: string, time: number, size: string) {
  const { seek, picture } = await readFrom(path, time)
  const traits = await readTraits(path).catch(() => null)
  return {
    input: [...decoderArgs(traits), ...seek, '-i', path],
    // Small before its colours change: those of a large HDR picture take half a second.
    filter: [...picture, `scale=${size}`, ...(traits ? photographed(traits) : [])].join(),
  }
}
