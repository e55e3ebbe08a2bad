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

/** What the user has agreed to. */
export type Agreed = Pick<Prepared, 'mayReplace' | 'mayShorten' | 'withoutUnread'>

/**
 * Looks at what a plan would make of the film, and asks where it can't be read, where clips of the user's are in the way,
 * and where these would go on over black. Nothing is written yet.
 */
export async function agreedCut(
  state: EditorState,
  plan: Omit<Prepared, keyof Agreed>,
  input: Pick<RunPlanInput, 'askUnread' | 'askReplace' | 'askShorten'>,
): Promise<{ cut: Lowered; agreed: Agreed }> {
  let agreed: Agreed = { mayReplace: false, mayShorten: false, withoutUnread: false }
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
  const { lockedMain } = cut.lowering
  if (lockedMain)
    throw new PlanWaits(
      `„${lockedMain}“ ist gesperrt. Entsperr die Spur und schreib „weiter“: der Schnitt ist schon geplant.`,
    )
  if (cut.lowering.imports === 0 && plan.sources.length > 0) throw new PlanFault(NO_FOOTAGE)
  const { keptTracks } = cut.lowering
  const { narration } = plan
  const isSpoken = cut.state.tracks.some(({ clips }) =>
    clips.some(({ mediaId }) => mediaId === narration?.id),
  )
  const about = { isSilent: narration !== null && !isSpoken }
  if (keptTracks.length > 0 && (await input.askReplace?.(keptTracks, about))) cut = look({ mayReplace: true })
  const { longerTracks } = cut.lowering
  if (longerTracks && (await input.askShorten?.(longerTracks))) cut = look({ mayShorten: true })
  return { cut, agreed }
}
