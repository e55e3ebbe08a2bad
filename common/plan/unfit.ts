import type { TimelineClip } from '@/common/project'

/** Why a line of a plan has no effect, in the user's words. */
export class Unfit extends Error {
  /** Somebody meant something by it, and nobody knows what. */
  isUnreadable = false

  constructor(
    message: string,
    /** What the film has of it already. */
    readonly there?: TimelineClip,
  ) {
    super(message)
  }
}

export function unreadable(): Unfit {
  const reason = new Unfit('Angabe nicht lesbar')
  reason.isUnreadable = true
  return reason
}

export const locked = () => new Unfit('die Spur oder der Clip ist gesperrt')
