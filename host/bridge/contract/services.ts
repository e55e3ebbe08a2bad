/*
 * Describes requests, notices and jobs as data; nothing is sent from here. Each `family` call
 * stamps a message name on its entries as the module loads, and `members` spreads the exports, so
 * an export's name becomes a property of the page's object. `buildDesktopApi` then turns each
 * entry into a function or a plain value by its kind, while `Requests`, `Jobs` and the notice
 * types read the host's side from the same entries. Renaming a key therefore changes the message
 * and `BUILD_ID`; changing only a type argument leaves both as they were, because types do not
 * exist at run time.
 */
import type { CollaborationRole } from '@/common/collaboration'
import type { ModelCallAnswer, ModelCallRequest } from '@/common/models'
import type { HandlerResult, ServiceResult } from '@/common/results'
import { family, job, keyedNotice, notice, read, request, value } from '../kinds'
import type { ChatCall, EditingAnswer, Health, StreamAnswer, StreamCall, VisionQuestion } from './models'
import type {
  ApiAnswer,
  ApiProxyRequest,
  CloudTraffic,
  LocalEngines,
  OpenRecord,
  RemoteConfig,
  RemoteProject,
  SentShare,
  ServerChanges,
  ServerSettings,
  StreamEnd,
  StreamFailure,
  StreamPhase,
  StreamPiece,
  UsageSummary,
} from './records'

/** Services outside of this machine, their keys and budgets, and work on another PC. */

/** A session for the open project on this computer. */
export const collaboration = family('collaboration:', {
  share: request<[], HandlerResult<{ links: Record<CollaborationRole, string> }>>(),
  stop: request<[], HandlerResult>(),
})

/**
 * A nested family keeps the prefix that it was given, since the outer `family` passes tables
 * through untouched. That is why `remote:job.` is written out in full: `job.submit` crosses as
 * `remote:job.submit`. `config` is a value, read once while the page's object is built, so a later
 * change at the host does not show in it.
 */
export const remote = family('remote:', {
  config: value<RemoteConfig | null>(),
  stagedBlob: read<(filePath: string) => string | null>(),
  localEngines: read<() => LocalEngines | null>(),
  setLocalEngines: request<
    [next: Partial<LocalEngines>],
    ServiceResult<{ engines: LocalEngines; duzRestarted: boolean }>
  >(),
  checkLocalEngines: request<
    [],
    {
      /**
       * The engines are reported apart, so one can be running while the other is not.
       */
      ollama: { running: boolean; models: string[]; wanted: string }
      comfy: { running: boolean; url: string }
    }
  >(),
  /** Whether the PC that was entered answers, and works for this copy already. */
  testPc: request<[], ServiceResult<{ isInUse: boolean }>>(),
  /** Clears away what came from the PC and what nothing names any more; pages say what they name. */
  clearUnnamed: request<[named: string[]], number>(),
  job: family('remote:job.', {
    submit: request<[job: OpenRecord], { id: string }>(),
    /** While its videos are on the way. */
    stopSending: request<[chatKey: string], boolean>(),
    events: request<[id: string, after: number], { state: string; events: OpenRecord[]; next: number }>(),
    command: request<[id: string, body: OpenRecord], { ok: boolean }>(),
    fetchVideo: request<[id: string, result: OpenRecord], string | null>(),
    fetchProject: request<[id: string, result: OpenRecord], RemoteProject | null>(),
  }),
  jobDesk: request<[urlPath: string, body?: unknown], unknown>(),
  jobQuit: request<[], void>(),
})

/**
 * An own name is given twice, as a type argument for the checker and as a text for run time, and
 * the two must agree. `request` crosses as `api:proxy`, and `onStreamChunk` for the key `s1`
 * listens to `api:stream:s1`, whereas `onStreamEnd` listens to `api:streamEnd:s1`. The page hands
 * over the `streamId` itself, so it can subscribe before it sends the request and miss no piece.
 */
export const apiProxy = family('api:', {
  request: request<[params: ApiProxyRequest], ApiAnswer, 'proxy'>('proxy'),
  /** Like `request`; it can be cancelled, ends with the page, and tells how much of a form has left. */
  ask: job<{ input: ApiProxyRequest; progress: SentShare; result: ApiAnswer }>(),
  requestStream: request<[params: ApiProxyRequest & { streamId: string }], ApiAnswer, 'proxyStream'>(
    'proxyStream',
  ),
  streamCancel: request<[streamId: string], HandlerResult>(),
  onStreamChunk: keyedNotice<string, 'stream'>('stream'),
  onStreamEnd: keyedNotice(),
  onStreamError: keyedNotice<string>(),
  setKey: request<[service: string, key: string], HandlerResult>(),
  removeKey: request<[service: string], HandlerResult>(),
  getKeyStatus: request<[], Record<string, boolean>>(),
  hasKey: request<[service: string], boolean>(),
  getConfig: request<[configKey: string], string | null>(),
})

/**
 * `checkFirebase` and `recordFirebase` are separate messages that take the same kind of delta.
 * `feature` and `message` can be read only once `ok` is known to be false.
 */
export const usage = family('usage:', {
  getSummary: request<[], UsageSummary>(),
  setLimits: request<[limits: { cloudSync: number | null }], UsageSummary>(),
  checkFirebase: request<
    [delta: CloudTraffic],
    { ok: true } | { ok: false; feature: string; message: string }
  >(),
  recordFirebase: request<[delta: CloudTraffic], true>(),
  setStoredBytes: request<[bytes: number], true>(),
  onChanged: notice<UsageSummary>(),
})

/**
 * The prefix has a hyphen that the property lacks: `zqEditor.chat` crosses as
 * `zq-editor:chat-blocking`.
 */
export const zqEditor = family('zq-editor:', {
  health: request<[], Health>(),
  augmentationHealth: request<[], Health, 'augmentation-health'>('augmentation-health'),
  chat: request<[payload: ChatCall], EditingAnswer, 'chat-blocking'>('chat-blocking'),
  stream: request<[payload: StreamCall], StreamAnswer>(),
  cancel: request<[streamId: string], ServiceResult>(),
  getLog: request<[], ServiceResult<{ path: string; content: string }>>(),
  onChunk: keyedNotice<StreamPiece>(),
  onDone: keyedNotice<StreamEnd>(),
  onError: keyedNotice<StreamFailure>(),
  onStatus: keyedNotice<StreamPhase>(),
})

/**
 * `ask` is a plain request and takes no abort signal, so stopping it needs a message of its own
 * that names the question by its id.
 */
export const vision = family('vision:', {
  ensure: request<[], ServiceResult<{ model: string; pulled: boolean }, { model: string }>>(),
  ask: request<[payload: VisionQuestion], ServiceResult<{ answer: string; model: string }>>(),
  stopAsking: request<[questionId: string], { stopped: boolean }>(),
})

/** Where the user's own models run. */
export const servers = family('servers:', {
  get: request<
    [],
    ServerSettings & {
      /**
       * These four fields tell just whether a key is there, not what it is.
       */
      hasModelKey: boolean
      hasEditingKey: boolean
      hasGatewayKey: boolean
      hasPcKey: boolean
    }
  >(),
  /** What is left out stays as it is; an empty text leaves it to the environment. */
  set: request<[changes: ServerChanges], HandlerResult>(),
})

/**
 * There are two ways to get an answer, each with its own cancel: `chatBlocking` is stopped through
 * `cancelBlocking` with a `requestId`, `stream` through `cancel` with a `streamId`. The ids go out
 * under different messages and cannot stand in for each other. `releaseGpu` can give an `error`
 * beside the `released` list, so a caller has to look at both.
 */
export const qwen = family('qwen:', {
  health: request<[], Health>(),
  chatBlocking: request<[payload: ModelCallRequest], ModelCallAnswer, 'chat-blocking'>('chat-blocking'),
  cancelBlocking: request<[requestId: string], ServiceResult, 'cancel-blocking'>('cancel-blocking'),
  stream: request<[payload: StreamCall], StreamAnswer>(),
  cancel: request<[streamId: string], ServiceResult>(),
  getLog: request<[], ServiceResult<{ path: string; content: string }>>(),
  releaseGpu: request<[], { released: string[]; error?: string }, 'release-gpu'>('release-gpu'),
  onChunk: keyedNotice<StreamPiece>(),
  onDone: keyedNotice<StreamEnd>(),
  onError: keyedNotice<StreamFailure>(),
  onStatus: keyedNotice<StreamPhase>(),
})
