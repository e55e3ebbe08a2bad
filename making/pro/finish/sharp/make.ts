/*
 * Turns the stretches of footage that a film shows into sharp pieces, several at a time, and words
 * the outcome for the user. Each stretch takes the cheapest way that works: a piece in the
 * project, one loaded ahead, then a fresh load if that is worth it. A stretch that fails becomes
 * an entry in the failed list and the others go on, but an abort rejects the whole call.
 */
import { inLanes } from '@/common/async'
import { messageOf } from '@/common/basics'
import type { EditorState } from '@/common/project'
import { inWords } from '@/common/reasons'
import { clock } from '@/making/excerpts'
import { realSharpDeps, type SharpDeps } from './deps'
import { fetchSharpPiece, isWorthIt } from './fetch'
import { piecesIn } from './pieces'
import { SHARP_AT_ONCE } from './prefetch'
import { covers, serves, sharpSpans } from './spans'
import type { SharpEntry, SharpPiece, SharpSpan } from './types'

interface Options {
  projectPath: string
  deps?: SharpDeps
  onStatus?: (text: string) => void
  signal?: AbortSignal
  /** What is being loaded already. */
  ready?: readonly SharpEntry[]
  /** Hears of each piece that came into the project, also before a stop. */
  onPiece?: (piece: SharpPiece) => void
  atOnce?: number
}

interface SharpPieces {
  pieces: SharpPiece[]
  failed: { name: string; startS: number; endS: number; error: string }[]
}

/** Gets every stretch of the user's footage that a film shows in the best quality there is. */
export async function makeSharpPieces(
  state: EditorState,
  { projectPath, deps: given, onStatus, signal, ready = [], onPiece, atOnce = SHARP_AT_ONCE }: Options,
): Promise<SharpPieces> {
  const spans = sharpSpans(state)
  if (spans.length === 0) return { pieces: [], failed: [] }
  const deps = given ?? realSharpDeps()
  const there = piecesIn(state)
  let loaded = 0

  async function pieceFor(span: SharpSpan, label: string): Promise<SharpPiece | null> {
    // Compares the real start and length of a piece with what the clips show, so a piece with a
    // shorter margin still counts.
    const known = there.find((piece) => serves(piece, span))
    if (known) {
      onStatus?.(`${label} — schon im Projekt`)
      return known
    }
    // Where an early piece really begins is not known until it is loaded, so the requested
    // stretches are compared here. An entry that failed or gave null leads on to a fresh attempt
    // below.
    const early = await ready.find((entry) => covers(entry, span))?.piece.catch(() => null)
    if (early) {
      onStatus?.(`${label} — schon vorab geladen`)
      return early
    }
    if (!(await isWorthIt(span, deps))) return null
    const piece = await fetchSharpPiece(span, deps, { projectPath, signal, say: onStatus, label })
    onPiece?.(piece)
    onStatus?.(`Scharfe Ausschnitte: ${++loaded} geladen`)
    return piece
  }

  const results = await inLanes(spans, { lanes: atOnce, signal }, async (span, index) => {
    signal?.throwIfAborted()
    const { startS, endS, media } = span
    const name = media.name || 'Video'
    const label = `Scharfe Ausschnitte ${index + 1}/${spans.length}: ${name} ${clock(startS)}–${clock(endS)}`
    try {
      const piece = await pieceFor(span, label)
      // Another copy may begin too late: for clips that show 100–110, a piece that starts at 101
      // lacks the first second and is told as failed. Null passes, as it means that nothing
      // sharper was found.
      if (piece && !serves(piece, span)) throw new Error('das Video unter dem Link ist anders geschnitten')
      return piece
    } catch (error) {
      // Without this, a stop by the user would be listed as a failed piece.
      signal?.throwIfAborted()
      return { name, startS, endS, error: messageOf(error) || 'kein Ergebnis' }
    }
  })
  signal?.throwIfAborted()
  // Stretches with nothing sharper to get are null and appear in neither list.
  const ended = results.filter((result) => result !== null)
  return {
    pieces: ended.filter((result) => 'saved' in result),
    failed: ended.filter((result) => 'error' in result),
  }
}

export function sharpReport({ pieces, failed }: SharpPieces): string[] {
  // Equal sizes are told once, and a piece of unknown size still counts in the number of pieces.
  const sizes = new Set(
    pieces.flatMap(({ width, height }) => (width && height ? [`${width}×${height}`] : [])),
  )
  const told = sizes.size > 0 ? ` (${[...sizes].join(', ')})` : ''
  return [
    ...(pieces.length > 0
      ? [`Scharfe Ausschnitte: ${pieces.length} Stück(e) in bester Qualität${told}`]
      : []),
    ...failed.map(({ name, startS, endS, error }) =>
      inWords(
        `Scharfer Ausschnitt ${name} ${clock(startS)}–${clock(endS)} nicht geladen: ${error} — dieser Teil bleibt auf der bisherigen Datei.`,
      ),
    ),
  ]
}
