export { filmBackground, forgetFilmstrip, useFilmstrip } from './filmstrip'
export { barLevels, type Envelope, makeEnvelope } from './resample'
export { forgetWaveform, loadWaveform, useWaveform } from './waveformStore'
