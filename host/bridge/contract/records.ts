/** Records of engines and services whose inner form belongs to whoever answers. */
export type OpenRecord = Record<string, unknown>

/** Bytes cross as they are; the host also takes base64 text. */
export type BytesOrBase64 = Uint8Array | string

export interface SystemInfo {
  platform: string
  arch: string
  version: string
  shellVersion: string
  engineVersion: string
  runtimeVersion: string
  cachePath: string
  userDataPath: string
}

export interface SystemMemory {
  availableMb: number
  totalMb: number
  /** What the local generation server holds; null when none runs. */
  comfyMb: number | null
}

export type SystemFolder =
  | 'home'
  | 'appData'
  | 'userData'
  | 'temp'
  | 'desktop'
  | 'documents'
  | 'downloads'
  | 'music'
  | 'pictures'
  | 'videos'

export interface WatchHandle {
  close(): void
}

/** What the callback listener heard from a sign-in in the browser. */
export interface OAuthCallback {
  code: string | null
  state: string | null
  error: string | null
}

/** A project that a PC has worked on, as it lies on this device by then. */
export interface RemoteProject {
  projectPath: string
  projectId: string
  projectName: string
  outputPath: string | null
  /** Files of this device that are gone. */
  missing: unknown[]
  chatMessages: unknown[]
}

export interface RemoteState {
  online?: boolean
  uploading?: { name: string; sent: number; total: number }
}

export interface RemoteConfig {
  baseUrl: string
  apiKey: string
  jobRunner: boolean
}

export interface LocalEngines {
  duz: boolean
  image: boolean
  video: boolean
  comfyUrl: string
}

export interface EngineStatus {
  running: boolean
  starting?: boolean
  attached?: boolean
  error?: string | null
  pid?: number | null
  baseUrl?: string | null
  autoRestartAt?: number | null
}

export interface UsageSummary {
  month: string
  pricedAt: string
  features: {
    id: string
    label: string
    capEur: number | null
    spentEur: number
    units: Record<string, number>
    refusals: number
  }[]
  total: { spentEur: number }
  firebase: { id: string; label: string; used: number; free: number; bytes: boolean }[]
  history: OpenRecord[]
}

export interface CloudTraffic {
  storedBytes?: number
  downloadBytes?: number
  uploadOps?: number
  readOps?: number
  writeOps?: number
  deleteOps?: number
}

/** The notices of one streamed answer of a language model. */
export interface StreamPiece {
  text: string
}
export interface StreamEnd {
  reason: string | null
  totalChars: number
  /** Absent when the stream was cancelled. */
  fullText?: string
}
export interface StreamFailure {
  error: string
  status?: number | null
}
export interface StreamPhase extends OpenRecord {
  phase: 'sending' | 'connected' | 'streaming'
}

interface FormPart {
  field: string
  filename?: string
  contentType?: string
}

/** A file of a form that the host reads while it sends it, or a stretch of its bytes. */
interface FileOfForm extends FormPart {
  path: string
  range?: { from: number; to: number }
  value?: undefined
}

/** A field of a form: a text, the bytes of a file, or where a file lies. */
export type FormDataField =
  (FormPart & { value: string | Uint8Array | number[]; path?: undefined }) | FileOfForm

/** What has left of a form, in bytes. */
export interface SentShare {
  sent: number
  total: number
}

/** One request to an outside service; the host adds that service's key. */
export interface ApiProxyRequest {
  /** Without it no key is added. */
  service?: string
  url: string
  method?: string
  headers?: Record<string, string>
  body?: string | object
  /** "json" gives the text when it is not JSON, "arraybuffer" the bytes. */
  responseType?: 'json' | 'text' | 'arraybuffer'
  /** A form in place of `body`. */
  formDataFields?: FormDataField[]
  /** Bytes in place of `body`. */
  rawBody?: Uint8Array | number[]
}

export interface ApiAnswer<Body = unknown> {
  status: number
  headers: Record<string, string>
  body: Body
  contentType?: string
  /** The server that answered, as "https://api.example.com"; one that is set may stand in place of a service. */
  from?: string
  /** Nobody answered; `errorCode` is the system's. */
  transportError?: true
  errorCode?: string | null
}

export interface ServerSettings {
  modelAddress: string
  modelName: string
  /** The folder of the generation server, or its address on this computer. */
  generation: string
  /** Of an editing backend in place of the embedded one. */
  editingAddress: string
  /** Of the service that plans cuts after a reference. */
  gatewayAddress: string
  /** Of a PC that does the heavy work for this one. */
  pcAddress: string
}

/** They never go back to a page. */
export interface ServerKeys {
  modelKey?: string
  editingKey?: string
  gatewayKey?: string
  pcKey?: string
}

export type ServerChanges = Partial<ServerSettings> & ServerKeys
