export { audioOffset, pictureOffset, shotStarts } from './align'
export { measurePictureBox } from './box'
export { measureLoudness } from './loudness'
export { measureMotion, probeAudio } from './verdicts'
