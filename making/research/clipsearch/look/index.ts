export { inSeconds, lookClock, lookStats } from './clock'
export { closeLookAt, type PictureLook } from './closeLookAt'
export { type Looked, lookAtFirst } from './lookAtFirst'
