export { analysisBridge, readAnalysisRecord } from './bridge'
export { type AnalysisEvent, analyzeClipLocal } from './client'
export { type AnalysisPreset, PRESET_TIERS, RESTRICTED_TIERS } from './presets'
export * from './report'
