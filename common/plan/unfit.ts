/** Why a line of a plan has no effect, in the user's words. */
export class Unfit extends Error {}

export const unreadable = () => new Unfit('Angabe nicht lesbar')
