export { chatHistoryNote, planFromChatNote } from './history'
export { footageNote, proRunNote, runRecordNote } from './runs'
