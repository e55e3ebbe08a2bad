import type { OwnClip } from '@/common/plan'
import type { EditorState } from '@/common/project'
import { type Lowered, lowered, type Prepared } from './build'
import type { RunPlanInput } from './types'

/** The plan itself is at fault: carried out again, it fails again. */
export class PlanFault extends Error {
  constructor(
    message: string,
    /** The user wants the gateway to write these lines anew. */
    readonly rewrite: readonly string[] | null = null,
  ) {
    super(message)
    this.name = 'PlanFault'
  }
}

/** The plan is fine: it is carried out once the user has done something for it. */
export class PlanWaits extends Error {
  override name = 'PlanWaits'
}

const NO_FOOTAGE =
  'Der Plan legt kein einziges Stück der Videos auf die Timeline. Das Projekt bleibt, wie es war.'

const unread = (lines: readonly string[]) =>
  `Der Schnittplan ist nicht ganz lesbar: ${lines.map((line) => `„${line}“`).join(', ')}. Das Projekt bleibt, wie es war.`

export type Agreed = Pick<Prepared, 'mayReplace' | 'mayShorten' | 'withoutUnread' | 'isNewCut'>

type Agree = (
  state: EditorState,
  plan: Omit<Prepared, keyof Agreed>,
) => Promise<{ cut: Lowered; agreed: Agreed }>

/**
 * Asks before a plan is written where it can't be read, takes the place of the user's clips or leaves them over black. A
 * yes counts for the clips that it was asked for: whoever looks again is asked about others alone.
 */
export function agreeing(
  input: Pick<RunPlanInput, 'askUnread' | 'askNewCut' | 'askReplace' | 'askShorten'>,
): Agree {
  let agreed: Agreed = { mayReplace: [], mayShorten: [], withoutUnread: false }
  const asked = new Set<string>()
  /** Those that nobody was asked about. */
  const fresh = (question: string, clips: readonly OwnClip[] = []) =>
    clips.filter(({ id }) => {
      const isFresh = !asked.has(question + id)
      asked.add(question + id)
      return isFresh
    })
  const idsOf = (clips: readonly OwnClip[]) => clips.map(({ id }) => id)

  return async (state, plan) => {
    const look = (more: Partial<Agreed> = {}) => {
      agreed = { ...agreed, ...more }
      return lowered(state, { ...plan, ...agreed })
    }
    let cut = look()
    const { doubtfulLines } = cut.lowering
    if (doubtfulLines) {
      const answer = await input.askUnread?.(doubtfulLines)
      if (answer === 'again') throw new PlanFault(unread(doubtfulLines), doubtfulLines)
      // It is paid for: whoever comes back to it may still have it cut.
      if (answer !== 'without')
        throw new PlanWaits(`${unread(doubtfulLines)} „weiter“ fragt noch einmal danach.`)
      cut = look({ withoutUnread: true })
    }
    // A run's own cut goes where nobody answers; what the user has changed of it is asked for below.
    if (cut.lowering.mayBeNewCut) cut = look({ isNewCut: (await input.askNewCut?.()) ?? true })
    const { lockedMain } = cut.lowering
    if (lockedMain)
      throw new PlanWaits(
        `„${lockedMain}“ ist gesperrt. Entsperr die Spur und schreib „weiter“: der Schnitt ist schon geplant.`,
      )
    if (cut.lowering.imports === 0 && plan.sources.length > 0) throw new PlanFault(NO_FOOTAGE)
    const { narration } = plan
    for (;;) {
      const clips = fresh('replace', cut.lowering.inTheWay)
      if (clips.length === 0) break
      const isSpoken = cut.state.tracks.some((track) =>
        track.clips.some(({ mediaId }) => mediaId === narration?.id),
      )
      if (await input.askReplace?.(clips, { isSilent: narration !== null && !isSpoken }))
        cut = look({ mayReplace: [...agreed.mayReplace, ...idsOf(clips)] })
    }
    const longer = fresh('shorten', cut.lowering.longer)
    if (longer.length > 0 && (await input.askShorten?.(longer)))
      cut = look({ mayShorten: [...agreed.mayShorten, ...idsOf(longer)] })
    return { cut, agreed }
  }
}
