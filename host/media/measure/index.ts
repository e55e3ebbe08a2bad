export { audioOffset, pictureOffset, shotStarts } from './align'
export { measurePictureBox } from './box'
export { measureMotion, probeAudio } from './verdicts'
