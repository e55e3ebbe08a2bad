export { barLevels, type Envelope, makeEnvelope } from './resample'
export { forgetWaveform, loadWaveform, useWaveform } from './waveformStore'
