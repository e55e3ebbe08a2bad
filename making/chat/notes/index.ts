export { attachedVideos, lastRequest } from './attached'
export { chatHistoryNote } from './history'
export { footageNote, offerNote, runRecordNote } from './runs'
export { lastSaid } from './said'
