export { isRequest } from './request'
export { namesChoice, saysYes, surely, wantsUndo } from './sure'
