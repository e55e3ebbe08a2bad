export { readAnalysisRecord } from '@/making/analysis/bridge'
export { type AnalysisEvent, analyzeClipLocal } from '@/making/analysis/client'
export { type AnalysisPreset, PRESET_TIERS, RESTRICTED_TIERS } from '@/making/analysis/presets'
export * from '@/making/analysis/report'
