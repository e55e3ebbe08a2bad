export { readAnalysisRecord } from './bridge'
export { type AnalyseOptions, type AnalysisEvent, analyzeClipLocal, type LocalAnalysisResult } from './client'
export { type AnalysisPreset, PRESET_TIERS, RESTRICTED_TIERS } from './presets'
export * from './report'
