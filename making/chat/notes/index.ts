export { attachedVideos, lastRequest } from './attached'
export { chatHistoryNote } from './history'
export { footageNote, offerNote, proRunNote, runRecordNote } from './runs'
export { lastSaid } from './said'
