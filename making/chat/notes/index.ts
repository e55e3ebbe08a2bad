export { attachedVideos, lastRequest } from './attached'
export { chatHistoryNote } from './history'
export { footageNote, proRunNote, runRecordNote } from './runs'
