export { type AnalysisEvent, analyzeClipLocal } from '@/making/analysis/client'
export * from '@/making/analysis/report'
export { readAnalysisRecord } from './bridge'
export { type AnalysisPreset, PRESET_TIERS, RESTRICTED_TIERS } from './presets'
