export {
  REMOTE_JOB_STORED_KEYS,
  type RemoteJob,
  type RemoteJobSettings,
  type RemoteSource,
  remoteJobSettings,
  remoteSourceOf,
} from './job'
export { isJobRunner, sendsJobsToPc } from './mode'
export {
  callRemoteJob,
  cancelRemoteJob,
  type RemoteOutcome,
  runRemoteJob,
  sendRemoteAnswers,
} from './run'
