export { filmBackground, useFilmstrip } from './filmstrip'
export { barLevels, type Envelope, makeEnvelope } from './resample'
export { forgetDrawn, loadWaveform, useWaveform } from './waveformStore'
