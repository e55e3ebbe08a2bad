import { photographed, readTraits } from '../footage'

/** Filters that make a small picture of a video, in the colours and the shape in which the monitor shows it. */
export async function smallPicture(path: string, size: string): Promise<string[]> {
  const traits = await readTraits(path).catch(() => null)
  // Small before its colours change: those of a large HDR picture take half a second.
  return [`scale=${size}`, ...(traits ? photographed(traits) : [])]
}
