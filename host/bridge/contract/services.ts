import type { CollaborationRole } from '@/common/collaboration'
import type { ModelCallAnswer, ModelCallRequest } from '@/common/models'
import type { HandlerResult, ServiceResult } from '@/common/results'
import { job, keyedNotice, notice, of, read, request, value } from '../kinds'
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
export const collaboration = {
  share: request(
    'collaboration:share',
    of<() => HandlerResult<{ links: Record<CollaborationRole, string> }>>(),
  ),
  stop: request('collaboration:stop', of<() => HandlerResult>()),
}

export const remote = {
  config: value('remote:config', of<RemoteConfig | null>()),
  stagedBlob: read('remote:stagedBlob', of<(filePath: string) => string | null>()),
  localEngines: read('remote:localEngines', of<() => LocalEngines | null>()),
  setLocalEngines: request(
    'remote:setLocalEngines',
    of<(next: Partial<LocalEngines>) => ServiceResult<{ engines: LocalEngines; duzRestarted: boolean }>>(),
  ),
  checkLocalEngines: request(
    'remote:checkLocalEngines',
    of<
      () => {
        ollama: { running: boolean; models: string[]; wanted: string }
        comfy: { running: boolean; url: string }
      }
    >(),
  ),
  /** Whether the PC that was entered answers, and works for this copy already. */
  testPc: request('remote:testPc', of<() => ServiceResult<{ isInUse: boolean }>>()),
  /** Clears away what came from the PC and what nothing names any more; pages say what they name. */
  clearUnnamed: request('remote:clearUnnamed', of<(named: string[]) => number>()),
  job: {
    submit: request('remote:job.submit', of<(job: OpenRecord) => { id: string }>()),
    /** While its videos are on the way. */
    stopSending: request('remote:job.stopSending', of<(chatKey: string) => boolean>()),
    events: request(
      'remote:job.events',
      of<(id: string, after: number) => { state: string; events: OpenRecord[]; next: number }>(),
    ),
    command: request('remote:job.command', of<(id: string, body: OpenRecord) => { ok: boolean }>()),
    fetchVideo: request('remote:job.fetchVideo', of<(id: string, result: OpenRecord) => string | null>()),
    fetchProject: request(
      'remote:job.fetchProject',
      of<(id: string, result: OpenRecord) => RemoteProject | null>(),
    ),
  },
  jobDesk: request('remote:jobDesk', of<(urlPath: string, body?: unknown) => unknown>()),
  jobQuit: request('remote:jobQuit', of<() => void>()),
}

export const apiProxy = {
  request: request('api:proxy', of<(params: ApiProxyRequest) => ApiAnswer>()),
  /** Like `request`; it can be cancelled, ends with the page, and tells how much of a form has left. */
  ask: job('api:ask', of<{ input: ApiProxyRequest; progress: SentShare; result: ApiAnswer }>()),
  requestStream: request(
    'api:proxyStream',
    of<(params: ApiProxyRequest & { streamId: string }) => ApiAnswer>(),
  ),
  streamCancel: request('api:streamCancel', of<(streamId: string) => HandlerResult>()),
  onStreamChunk: keyedNotice('api:stream', of<string>()),
  onStreamEnd: keyedNotice('api:streamEnd'),
  onStreamError: keyedNotice('api:streamError', of<string>()),
  setKey: request('api:setKey', of<(service: string, key: string) => HandlerResult>()),
  removeKey: request('api:removeKey', of<(service: string) => HandlerResult>()),
  getKeyStatus: request('api:getKeyStatus', of<() => Record<string, boolean>>()),
  hasKey: request('api:hasKey', of<(service: string) => boolean>()),
  getConfig: request('api:getConfig', of<(configKey: string) => string | null>()),
}

export const usage = {
  getSummary: request('usage:getSummary', of<() => UsageSummary>()),
  setLimits: request('usage:setLimits', of<(limits: { cloudSync: number | null }) => UsageSummary>()),
  checkFirebase: request(
    'usage:checkFirebase',
    of<(delta: CloudTraffic) => { ok: true } | { ok: false; feature: string; message: string }>(),
  ),
  recordFirebase: request('usage:recordFirebase', of<(delta: CloudTraffic) => true>()),
  setStoredBytes: request('usage:setStoredBytes', of<(bytes: number) => true>()),
  onChanged: notice('usage:changed', of<UsageSummary>()),
}

export const zqEditor = {
  health: request('zq-editor:health', of<() => Health>()),
  augmentationHealth: request('zq-editor:augmentation-health', of<() => Health>()),
  chat: request('zq-editor:chat-blocking', of<(payload: ChatCall) => EditingAnswer>()),
  stream: request('zq-editor:stream', of<(payload: StreamCall) => StreamAnswer>()),
  cancel: request('zq-editor:cancel', of<(streamId: string) => ServiceResult>()),
  getLog: request('zq-editor:getLog', of<() => ServiceResult<{ path: string; content: string }>>()),
  onChunk: keyedNotice('zq-editor:chunk', of<StreamPiece>()),
  onDone: keyedNotice('zq-editor:done', of<StreamEnd>()),
  onError: keyedNotice('zq-editor:error', of<StreamFailure>()),
  onStatus: keyedNotice('zq-editor:status', of<StreamPhase>()),
}

export const vision = {
  ensure: request(
    'vision:ensure',
    of<() => ServiceResult<{ model: string; pulled: boolean }, { model: string }>>(),
  ),
  ask: request(
    'vision:ask',
    of<(payload: VisionQuestion) => ServiceResult<{ answer: string; model: string }>>(),
  ),
  stopAsking: request('vision:stopAsking', of<(questionId: string) => { stopped: boolean }>()),
}

/** Where the user's own models run. */
export const servers = {
  get: request(
    'servers:get',
    of<
      () => ServerSettings & {
        hasModelKey: boolean
        hasEditingKey: boolean
        hasGatewayKey: boolean
        hasPcKey: boolean
      }
    >(),
  ),
  /** What is left out stays as it is; an empty text leaves it to the environment. */
  set: request('servers:set', of<(changes: ServerChanges) => HandlerResult>()),
}

export const qwen = {
  health: request('qwen:health', of<() => Health>()),
  chatBlocking: request('qwen:chat-blocking', of<(payload: ModelCallRequest) => ModelCallAnswer>()),
  cancelBlocking: request('qwen:cancel-blocking', of<(requestId: string) => ServiceResult>()),
  stream: request('qwen:stream', of<(payload: StreamCall) => StreamAnswer>()),
  cancel: request('qwen:cancel', of<(streamId: string) => ServiceResult>()),
  getLog: request('qwen:getLog', of<() => ServiceResult<{ path: string; content: string }>>()),
  releaseGpu: request('qwen:release-gpu', of<() => { released: string[]; error?: string }>()),
  onChunk: keyedNotice('qwen:chunk', of<StreamPiece>()),
  onDone: keyedNotice('qwen:done', of<StreamEnd>()),
  onError: keyedNotice('qwen:error', of<StreamFailure>()),
  onStatus: keyedNotice('qwen:status', of<StreamPhase>()),
}
