/**
 * Sorts shot size codes into three classes, whatever their letter case; a missing or unlisted code
 * gives null.
 */
export type SizeClass = 'close' | 'medium' | 'wide'

const SHOT_SIZE_CLASS: Readonly<Record<string, SizeClass>> = {
  ECU: 'close',
  BCU: 'close',
  CU: 'close',
  MCU: 'medium',
  MS: 'medium',
  MLS: 'medium',
  MWS: 'wide',
  FS: 'wide',
  WS: 'wide',
  EWS: 'wide',
}

export const sizeClassOf = (size?: string | null): SizeClass | null =>
  SHOT_SIZE_CLASS[size?.toUpperCase() ?? ''] ?? null
