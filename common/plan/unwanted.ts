import type { RunPart } from '@/common/project'
import type { Draft, Placed } from './draft'
import type { PlanKind } from './kinds'
import { withoutDucking, withoutPart, withoutTransitions } from './old'
import type { PlanLine } from './read'
import { soundNamed } from './sounds'
import { withoutBox } from './unboxed'

type Line = PlanLine & { kind: PlanKind }

/** "Musik: keine" takes that of earlier plans away. */
const PARTS: Partial<Record<PlanKind, RunPart>> = {
  Musik: 'music',
  Untertitel: 'caption',
  Ende: 'ending',
  Insert: 'insert',
  Grafik: 'insert',
  Sticker: 'sticker',
  Sprecher: 'voice',
  Sound: 'sound',
}
/** "Insert [Mond]: aus" takes that one away. */
const NAMED = new Set<PlanKind>(['Insert', 'Grafik', 'Sticker', 'Sprecher', 'Sound'])
const ADDING = new Set<PlanKind>(['Clip', ...(Object.keys(PARTS) as PlanKind[])])

/**
 * Takes away what a plan says no to, where it cuts the film anew or says nothing else: one that only adds something wants
 * nothing new of that kind. Answers the kinds that the film is to do without.
 */
export function takeAway(draft: Draft, refused: readonly Line[], known: readonly Line[]): Set<PlanKind> {
  const without = new Set<PlanKind>()
  const mayTake = draft.isNewCut || !known.some(({ kind }) => ADDING.has(kind))
  for (const line of refused) {
    const { kind, raw, rest } = line
    const [name] = line.names
    if (!name && PARTS[kind] && known.some((other) => other.kind === kind))
      draft.notes.push(`${raw} — der Plan will es in einer anderen Zeile doch`)
    if (!mayTake && !(name && rest)) continue
    const isOne = name !== undefined && NAMED.has(kind)
    const called = (name && kind === 'Sound' && soundNamed(name)?.nameDe) || name
    const part = PARTS[kind]
    // Pictures that were found are no graphics.
    const fits = ({ clip }: Placed) => isOne || kind !== 'Grafik' || !draft.mediumOf(clip)
    const { note, ...removal } = part
      ? withoutPart(draft, draft.partsOf(part).filter(fits), isOne ? called : undefined)
      : kind === 'Auto-Ducking'
        ? withoutDucking(draft)
        : {}
    draft.take(removal, raw)
    if (note) draft.filmNotes.push(`${kind}: ${note}`)
    if (kind === 'Auf Box begrenzen') draft.take({ actions: withoutBox(draft, name) }, raw)
    if (kind === 'Übergang' && !name) {
      draft.hasHardCuts = true
      draft.take({ actions: withoutTransitions(draft, []) }, raw)
    }
    if (!isOne) without.add(kind)
  }
  return without
}
