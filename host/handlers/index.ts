export { acceptPage, handle, notifyPages, runHandler, type Sender } from './registry'
