export { PublishVideoDialog } from './PublishVideoDialog'
