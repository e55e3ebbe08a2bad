export { isRequest } from './request'
export { namesChoice, ordersPlainly, surely } from './sure'
