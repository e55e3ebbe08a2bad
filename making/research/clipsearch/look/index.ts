export { inSeconds, type LookClock, lookClock, lookStats } from './clock'
export { closeLookAt, type PictureLook } from './closeLookAt'
export { type Looked, lookAtFirst } from './lookAtFirst'
export { parseCloseLook, parseLook, parseLooks, parseMarks } from './parse'
