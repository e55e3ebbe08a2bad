/**
 * Fills in what a caller left open: steps and guidance fall back to the preset's defaults, and
 * texts are joined without the empty ones.
 */
export interface SamplerOptions {
  seed?: unknown
  steps?: number
  cfg?: number | null
}

interface Defaults {
  DEFAULT_STEPS: number
  DEFAULT_CFG: number
}

/**
 * Here 0 counts as not given.
 */
export const stepsOf = ({ steps }: SamplerOptions, { DEFAULT_STEPS }: Pick<Defaults, 'DEFAULT_STEPS'>) =>
  steps || DEFAULT_STEPS

/** 0 is a guidance of its own. */
export const cfgOf = ({ cfg }: SamplerOptions, { DEFAULT_CFG }: Defaults) => cfg ?? DEFAULT_CFG

export const joined = (...texts: (string | null | undefined)[]): string => texts.filter(Boolean).join(', ')
