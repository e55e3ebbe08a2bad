export { RemoteJobPoller } from './RemoteJobPoller'
