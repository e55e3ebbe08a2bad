import { createGate } from '@/common/async'
import { attempt, mayFail } from '@/common/basics'
import { clipsOfFilm, type EditorState } from '@/common/project'
import { desktop } from '@/host/bridge'
import { clock } from '@/making/excerpts'
import { readFilm } from '@/making/world/projects'
import { realSharpDeps, type SharpDeps } from './deps'
import { fetchSharpPiece, isWorthIt } from './fetch'
import { piecesIn } from './pieces'
import { covers, serves, sharpSpans } from './spans'
import type { SharpEntry, SharpPiece, SharpSpan } from './types'

/** Pieces that are loaded at the same time. */
export const SHARP_AT_ONCE = 4

interface Film {
  projectPath: string
  state(): Promise<EditorState>
}

async function drop(piece: SharpPiece | null, { projectPath, state }: Film) {
  if (!piece || piece.from === 'project') return
  const isShown = clipsOfFilm(await state()).some(({ mediaId }) => mediaId === piece.saved.id)
  if (!isShown) await desktop().assetAPI.remove(projectPath, piece.saved.id, true)
}

/** Takes pieces out of the project that were loaded for cuts which the film no longer has, also those still on their way. */
export function dropUnused(film: Film, entries: readonly Pick<SharpEntry, 'piece'>[]): void {
  for (const { piece } of entries)
    void mayFail('[sharpPieces] an unused piece stays:', () => piece.then((loaded) => drop(loaded, film)))
}

/** Loads sharp pieces while the rest of a run still works. */
export function sharpPrefetch(given?: SharpDeps, atOnce = SHARP_AT_ONCE) {
  const entries: SharpEntry[] = []
  const enter = createGate(atOnce)
  let film = ''

  async function load(span: SharpSpan, deps: SharpDeps, to: { projectPath: string; signal?: AbortSignal }) {
    const name = `${span.media.name || 'Video'} ${clock(span.startS)}–${clock(span.endS)}`
    const began = Date.now()
    return mayFail(`[sharpPieces] voraus nicht geladen: ${name}:`, async () => {
      if (to.signal?.aborted || !(await isWorthIt(span, deps))) return null
      const piece = await fetchSharpPiece(span, deps, to)
      const took = ((Date.now() - began) / 1000).toFixed(1)
      console.log(`[sharpPieces] voraus geladen: ${name} in ${took} s`)
      return piece
    })
  }

  return {
    entries,
    /** Begins to load what the cuts of a film need; answers how many pieces that are. */
    add(state: EditorState, to: { projectPath: string; signal?: AbortSignal }) {
      if (!to.projectPath) return 0
      const deps = given ?? attempt(realSharpDeps)
      if (!deps) return 0
      film = to.projectPath
      const there = piecesIn(state)
      const isThere = (span: SharpSpan) =>
        entries.some((entry) => covers(entry, span)) || there.some((piece) => serves(piece, span))
      const spans = sharpSpans(state).filter((span) => !isThere(span))
      for (const span of spans) {
        const { mediaId, startS, endS } = span
        const piece: Promise<SharpPiece | null> = enter(() => load(span, deps, to))
        entries.push({ mediaId, startS, endS, piece })
      }
      return spans.length
    },
    /** The run is over: what no clip shows leaves the project. */
    close: () => dropUnused({ projectPath: film, state: () => readFilm(film) }, entries),
  }
}

export type SharpPrefetch = ReturnType<typeof sharpPrefetch>
