export { isRequest } from './request'
export { namesChoice, ordersPlainly, saysYes, surely } from './sure'
