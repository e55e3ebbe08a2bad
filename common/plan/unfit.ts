/** Why a line of a plan has no effect, in the user's words. */
export class Unfit extends Error {
  /** Somebody meant something by it, and nobody knows what. */
  isUnreadable = false
}

export function unreadable(): Unfit {
  const reason = new Unfit('Angabe nicht lesbar')
  reason.isUnreadable = true
  return reason
}

export const locked = () => new Unfit('die Spur oder der Clip ist gesperrt')
