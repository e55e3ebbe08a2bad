export {
  REMOTE_JOB_STORED_KEYS,
  type RemoteJob,
  type RemoteSource,
  remoteJobSettings,
  remoteSourceOf,
} from './job'
export { isJobRunner, sendsJobsToPc } from './mode'
export {
  callRemoteJob,
  cancelRemoteJob,
  LeftOnPc,
  type RemoteOutcome,
  runRemoteJob,
  sendRemoteAnswers,
} from './run'
