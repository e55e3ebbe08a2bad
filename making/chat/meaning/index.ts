export { isRequest } from './request'
export { namesChoice, ordersPlainly, saysYes, surely, wantsUndo } from './sure'
