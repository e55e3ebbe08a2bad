/** Percent as a share; a missing setting is 0. */
export const share = (percent: number | undefined) => (percent ?? 0) / 100

export const clamp = (value: number, from: number, to: number) => Math.min(to, Math.max(from, value))
