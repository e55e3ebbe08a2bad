export interface FieldCounts {
  tff: number
  bff: number
  progressive: number
}

/** What FFmpeg saw in most frames; it prints several summaries, and the first can be empty. */
export function readFieldCounts(text: string): FieldCounts | null {
  const pattern = /Multi frame detection:\s*TFF:\s*(\d+)\s*BFF:\s*(\d+)\s*Progressive:\s*(\d+)/g
  let best: FieldCounts | null = null
  const sum = (counts: FieldCounts) => counts.tff + counts.bff + counts.progressive
  for (const [, tff, bff, progressive] of text.matchAll(pattern)) {
    const counts = { tff: Number(tff), bff: Number(bff), progressive: Number(progressive) }
    if (!best || sum(counts) > sum(best)) best = counts
  }
  return best
}
