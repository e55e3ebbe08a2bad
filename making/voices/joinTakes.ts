/** Where the samples of a WAV file begin and end; null for any other sound. */
function samplesOf(bytes: Uint8Array): { start: number; end: number } | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const name = (at: number) => String.fromCharCode(...bytes.subarray(at, at + 4))
  if (bytes.length < 44 || name(0) !== 'RIFF' || name(8) !== 'WAVE') return null
  for (let at = 12; at + 8 <= bytes.length; ) {
    const size = view.getUint32(at + 4, true)
    if (name(at) === 'data') return { start: at + 8, end: Math.min(bytes.length, at + 8 + size) }
    at += 8 + size + (size % 2)
  }
  return null
}

/** One sound out of the pieces of a long line. A WAV has one header, or only its first piece is heard. */
export async function joinTakes(pieces: readonly Blob[]): Promise<Blob> {
  const type = pieces[0]?.type || 'audio/mpeg'
  const all = await Promise.all(pieces.map(async (piece) => new Uint8Array(await piece.arrayBuffer())))
  const found = all.map(samplesOf)
  const [first] = found
  if (!first || found.some((place) => place === null)) return new Blob(all as BlobPart[], { type })
  const head = all[0]!.slice(0, first.start)
  const parts = all.map((bytes, index) => bytes.subarray(found[index]!.start, found[index]!.end))
  const size = parts.reduce((sum, part) => sum + part.length, 0)
  const view = new DataView(head.buffer)
  view.setUint32(4, head.length - 8 + size, true)
  view.setUint32(first.start - 4, size, true)
  return new Blob([head, ...parts] as BlobPart[], { type })
}
