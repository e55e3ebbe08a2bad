import type { PlannedShot, Storyboard } from '@/making/script'

/** Shares a text among clips by their lengths: between its clauses, else between its words. */
export function sharedWords(text: string, seconds: readonly number[]): string[] {
  const total = seconds.reduce((sum, one) => sum + one, 0)
  const share = (pieces: readonly string[]) => {
    const parts = seconds.map(() => '')
    let said = 0
    for (const piece of pieces) {
      const middle = ((said + piece.length / 2) / text.length) * total
      let end = 0
      const at = seconds.findIndex((one) => (end += one) >= middle)
      parts[at < 0 ? parts.length - 1 : at] += piece
      said += piece.length
    }
    return parts.map((part) => part.trim())
  }
  const clauses = share(text.match(/[^,.;:!?…]+(?:[,.;:!?…]+\s*|$)|[,.;:!?…]+\s*/gu) ?? [])
  return clauses.every(Boolean) ? clauses : share(text.match(/\S+\s*/gu) ?? [])
}

/** The film as one clip is told of it: where several say a line, each has its own part of the words, or new ones. */
export function withOwnWords(
  storyboard: Storyboard,
  { id, lineId }: PlannedShot,
  planned: readonly PlannedShot[],
  words?: string,
): Storyboard {
  const clips = lineId ? planned.filter((shot) => shot.lineId === lineId) : []
  if (clips.length < 2) return storyboard
  const at = clips.findIndex((clip) => clip.id === id)
  const seconds = clips.map(({ quantisedSeconds }) => quantisedSeconds)
  return {
    ...storyboard,
    scenes: storyboard.scenes.map((scene) => ({
      ...scene,
      narration: scene.narration.map((line) =>
        line.id === lineId ? { ...line, text: words ?? sharedWords(line.text, seconds)[at] ?? '' } : line,
      ),
    })),
  }
}
