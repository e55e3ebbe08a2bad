export {
  type AudioAnalyzerRecord,
  analyserLevel,
  getMasterAnalyser,
  getPreviewAudioContext,
  getTrackBus,
  type PublishedLevels,
  registerClipAnalyser,
  setMasterGain,
  unregisterClipAnalyser,
} from './audio'
export { UndrawnClipError } from './frames/late-pictures'
export { speedAccentAt } from './layers/style/speed-accent'
export { isHeavyMedia, mediaAddress } from './media/address'
export { PreviewPanel } from './panel/PreviewPanel'
export type { PreviewExportApi, PreviewPanelProps } from './panel/props'
export { touchSound } from './panel/use-preview-audio'
