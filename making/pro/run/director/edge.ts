/*
 * Looks closely at both ends of the reference in the background and later lays the outcome into
 * what the conversation has learned. `startEdgeLook` runs a loose look, so the shared results stay
 * untouched while it is under way; `mergeEdgeLook` waits for it and returns a new results object.
 * Without an edge look, or when it brought no record, the results come back as they were.
 */
import type { Vdm2Record } from '@/common/analysis'
import { mayFail } from '@/common/basics'
import type { Windows } from '@/making/analysis'
import { look, type Sight } from './look'
import { mergeWindowRecord } from './mergeRecords'
import { recordOf, withAdded, withRecord } from './records'
import type { Analysed, DirectorResults } from './types'
import { EDGE_STAGES, edgeOrder, edgeWindows } from './windows'

/** Where the reference begins and ends, seen closely. */
export interface EdgeLook {
  windows: Windows
  /** Null when it could not be looked at. */
  seen: Promise<Analysed | null>
}

/** Begins to look there, beside everything else. */
export function startEdgeLook(sight: Sight, durationS: number): EdgeLook | null {
  const windows = edgeWindows(durationS)
  if (windows.length === 0) return null
  const move = {
    move: 'look',
    video: 'reference',
    look: 'deep',
    wants: ['Anfang', 'Ende'],
    windows,
    vdm2: edgeOrder(windows),
    say: 'Anfang und Ende genau (Bilder 1 s, Text 0,5 s, jede Einstellung)',
  } as const
  // The full analysis is withheld, because for a short reference `look` would hand that back
  // instead of analysing these windows.
  const seen = mayFail('[proDirector] Anfang/Ende der Referenz nicht genau angesehen:', () =>
    look({ ...sight, referenceFull: null }, move as never, {
      isAside: true,
      isLoose: true,
      alongside: true,
    }),
  )
  return { windows, seen }
}

/** Only what belongs to the pictures there. */
function edgeRecord({ stages = {}, analysis = {}, ...rest }: Vdm2Record): Vdm2Record {
  const { audio: _, ...pictures } = analysis
  const kept = Object.entries(stages).filter(([stage]) => EDGE_STAGES.includes(stage))
  return { ...rest, stages: Object.fromEntries(kept), analysis: pictures }
}

/** Lays the close look into what is known of the reference. */
export async function mergeEdgeLook(
  results: DirectorResults,
  edge: EdgeLook | null,
): Promise<DirectorResults> {
  const seen = await edge?.seen
  const found = await recordOf(seen)
  if (!edge || !seen || !found) return results
  const marked = (record: Vdm2Record, own?: Vdm2Record): Vdm2Record => {
    // The merge also adds the edge windows to `sharpWindows`. That list is put back to what the
    // reference had before, and the stretches are noted as `edgeWindows` instead.
    const { sharpWindows: _, ...run } = record.run ?? {}
    const sharpWindows = own?.run?.sharpWindows
    return { ...record, run: { ...run, edgeWindows: edge.windows, ...(sharpWindows && { sharpWindows }) } }
  }
  const base = await recordOf(results.reference)
  // Where the reference has no record yet, the one from the close look is taken unfiltered, audio
  // included.
  const reference =
    results.reference && base
      ? withAdded(results.reference, base, (known) =>
          marked(mergeWindowRecord(known, edgeRecord(found), edge.windows)!, known),
        )
      : withRecord(results.reference ?? seen, marked(found))
  return { ...results, reference }
}
