/** Percent as a share; a missing setting is 0. */
export const share = (percent: number | undefined) => (percent ?? 0) / 100
