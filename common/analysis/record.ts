/** What the analysis of one video found. Every member may be missing; members that nobody knows are ignored. */
export interface Vdm2Record {
  source?: {
    filename?: string
    path?: string
    sha256?: string
    /** When the file was last changed before it was analysed. */
    modified_ms?: number
  }
  media?: AnalysedMedia
  /** `timeOffset_s`: where in a longer video the analysed file begins. */
  options?: { preset?: string; timeOffset_s?: number }
  createdAt?: string
  vdm2Version?: string
  recordVersion?: string | number
  run?: AnalysisRun
  stages?: AnalysisStages
  /**
   * Open by design of its type: values are unknown and have to be checked before use.
   */
  analysis?: Record<string, unknown>
}

/**
 * Facts about the file as a whole, with details for each kind of stream. The flags are separate
 * from the details, so has_audio may be true while audio is missing.
 */
interface AnalysedMedia {
  bytes?: number
  container?: string
  duration_s?: number
  bitrate_bps?: number
  has_video?: boolean
  has_audio?: boolean
  video?: {
    codec?: string
    profile?: string
    pix_fmt?: string
    color_space?: string
    color_primaries?: string
    color_transfer?: string
    width?: number
    height?: number
    fps?: number
    frames?: number
    display_rotation?: number
  }
  audio?: { codec?: string; channels?: number; sample_rate?: number }
}

/**
 * Used both in the record and in the host's answer, so a change here reaches both. Even the
 * message may be missing.
 */
export interface AnalysisWarning {
  stage?: string
  code?: string
  message?: string
}

/** How a stage was asked to look at some stretches of the analysed file. */
interface AnalysisLook {
  /**
   * Counted in seconds of the analysed file. With a timeOffset_s of 120, the stretch [4, 9] lies
   * at 124 to 129 s of the longer video.
   */
  ranges?: [number, number][]
  every_s?: number
  /** Of the pictures, in pixels: what was seen in larger ones stays. */
  width?: number
  sceneEvery?: number
}

/**
 * Stages that were planned but not completed are what a run that ended early still lacks: with
 * probe, shots and ocr planned and the first two completed, ocr is left.
 */
interface AnalysisRun {
  cancelled?: boolean
  elapsed_s?: number
  stagesPlanned?: string[]
  stagesCompleted?: string[]
  reusedStages?: string[]
  warnings?: AnalysisWarning[]
  timings_s?: Record<string, number>
  stageLabels?: Record<string, string>
  /** What each stage has seen; `looks` tells how closely. */
  stageCoverage?: Record<string, { ranges: [number, number][] | null; looks?: AnalysisLook[] }>
  /** Stretches that were seen in a better picture, closely at both ends, and those that a cut is made from. */
  sharpWindows?: [number, number][]
  edgeWindows?: [number, number][]
  directorParts?: [number, number][]
  engine?: {
    python?: string
    platform?: string
    onnx?: { device?: string; onnxruntime?: string; available?: string[] }
  }
  tools?: { ffmpeg?: string; ffprobe?: string }
  models?: { id?: string; label?: string; version?: string; task?: string; license?: string }[]
}

/** Left, top, right, bottom. */
export type Box = [number, number, number, number]

/**
 * Either end may be missing, so a length can be had only after checking both: 12.5 to 15 gives 2.5
 * s.
 */
interface Span {
  start_s?: number
  end_s?: number
}

/**
 * Other stages speak of a shot by its number in their own lists, so their findings have to be
 * joined to this one by that number and not by their place in the list.
 */
export interface AnalysedShot extends Span {
  index?: number
  frames?: number
  detectors?: Record<string, boolean>
  transition?: string
  camera_motion?: string
  mean_depth?: number
  quality?: number
  grade?: string
}

/**
 * Times may come as start and end or, from Span, as start_s and end_s. A reader has to accept both
 * spellings.
 */
interface SpokenSegment extends Span {
  start?: number
  end?: number
  text?: string
  speaker?: string
}

/**
 * NIQE and BRISQUE judge a picture without a reference, and for both a lower value means a better
 * picture.
 */
interface QualityFrame {
  time_s?: number
  score?: number
  niqe?: number
  brisque?: number
}

/**
 * The same measures serve the whole clip and each shot, so one shot can be compared with the
 * average directly.
 */
interface ColourMeasures {
  brightness?: number
  contrast?: number
  saturation?: number
  warmth?: number
  dominant_colors?: { hex: string; share: number }[]
  grade?: string
}

/**
 * One member for each stage. A missing member says that there is no result, which is not the same
 * as an empty list, where the stage found nothing.
 */
export interface AnalysisStages {
  probe?: { duration_s?: number }
  shots?: { shots?: AnalysedShot[]; agreement?: number }
  detect?: {
    per_frame?: { time_s?: number; objects?: { label: string; confidence?: number; bbox?: Box }[] }[]
    class_census?: ObjectClass[]
    /**
     * An entry is either a bare name or an object with counts, so its type has to be checked
     * before the label is read.
     */
    classes?: (string | ObjectClass)[]
    engines?: { id?: string; license?: string }[]
    sample_fps?: number
    min_confidence?: number
    truncated?: boolean
  }
  track?: {
    tracks?: {
      /**
       * May be a number or a string, so 3 and '3' have to be brought to one form before ids are
       * compared.
       */
      id?: number | string
      label?: string
      first_s?: number
      last_s?: number
      hits?: number
      screen_time_fraction?: number
      max_confidence?: number
      mean_bbox_area?: number
      /**
       * Normalised to the size of the picture: [0.25, 0.1, 0.75, 0.9] reaches from 480 to 1440
       * across a width of 1920.
       */
      bbox_norm?: Box
    }[]
  }
  pose?: {
    people?: {
      id?: number | string
      first_s?: number
      last_s?: number
      bbox_norm?: Box
      keypoint_coverage?: number
      orientation?: string
      shots?: number[]
    }[]
  }
  segment?: { masks?: { shot?: number; label?: string; coverage?: number; frames?: number; path?: string }[] }
  flow?: {
    per_shot?: ({
      shot?: number
      camera_motion?: string
      mean_magnitude?: number
      dominant_angle_deg?: number
      agreement?: number
    } & Span)[]
    method?: string
  }
  depth?: {
    per_shot?: {
      shot?: number
      near?: number
      median?: number
      far?: number
      foreground_fraction?: number
      subject_distance?: number | string
      agreement?: number
    }[]
  }
  scene?: {
    per_shot?: ({
      shot?: number
      time_s?: number
      frame_w?: number
      frame_h?: number
      caption?: string
      objects?: { label?: string; bbox?: Box }[]
      text?: { text?: string; bbox?: Box }[]
      /**
       * The same colour can come in two forms, [255, 0, 0] and #ff0000, and either may be missing.
       */
      backdrop?: { rgb?: number[]; hex?: string; method?: string }
    } & Span)[]
    model?: string
    license?: string
    sample_width?: number
    truncated?: boolean
  }
  action?: {
    per_shot?: {
      shot?: number
      start_s?: number
      labels?: ActionLabel[]
      top?: ActionLabel[]
      consensus?: string
    }[]
  }
  ocr?: {
    events?: ({
      text?: string
      alternates?: string[]
      bbox?: Box
      confidence?: number
      engine?: string
      frames?: number
    } & Span)[]
    /**
     * Holds plain strings or objects with a text, so both have to be reduced to strings before
     * they are searched or compared.
     */
    unique_text?: (string | { text?: string })[]
    per_frame?: unknown[]
    sample_width?: number
  }
  asr?: {
    segments?: SpokenSegment[]
    text?: string
    /**
     * The word itself may stand in word or in text, and its times in start or start_s, so each
     * needs a fallback.
     */
    words?: ({ word?: string; text?: string; start?: number; end?: number; speaker?: string } & Span)[]
    language?: string
    language_confidence?: number
    word_count?: number
    wpm?: number
    speaking_s?: number
    speakers?: unknown[]
    model?: string
    filler_words?: { word?: string; count?: number; times?: number[] }[]
    silence_gaps?: Span[]
  }
  align?: { words?: ({ word?: string; score?: number } & Span)[] }
  speakers?: { segment_speaker?: string[]; speakers?: { id?: string; face?: { id?: string } }[] }
  music?: {
    tempo_bpm?: number
    tempo_librosa?: number
    /**
     * A beat is a bare time or an object that holds one: 1.5 and { time: 1.5 } mean the same
     * moment.
     */
    beats?: (number | { time?: number })[]
    downbeats?: number[]
    downbeats_assumed?: boolean
    onsets?: number[]
    onset_density?: number
    time_signature?: string
    key?: string
    /**
     * Loudness relative to full scale, so it is normally negative, and -14 is louder than -23.
     */
    lufs?: number
    rms_mean_db?: number
    rms_peak_db?: number
    sections?: ({ label?: string } & Span)[]
  }
  quality?: {
    metrics?: string[]
    per_frame?: QualityFrame[]
    hyperiqa_mean?: number
    hyperiqa_min?: number
    hyperiqa_max?: number
    dover_technical?: number
    dover_technical_note?: string
    dover_aesthetic?: number
    dover_aesthetic_note?: string
    sharpness_mean?: number
    brightness_mean?: number
    overall?: number
    verdict?: string
    per_shot?: { shot?: number; hyperiqa?: number; sharpness?: number; frames?: number }[]
    worst_frames?: { time_s?: number; score?: number; flags?: string[] }[]
  }
  color?: {
    clip?: ColourMeasures
    per_shot?: ({ shot?: number } & Span & ColourMeasures)[]
    /**
     * Widths of the bars in pixels. A picture of 1920x1080 with 140 at the top and at the bottom
     * leaves 1920x800, a visible aspect of 2.4.
     */
    bars?: {
      letterboxed?: boolean
      pillarboxed?: boolean
      top_px?: number
      bottom_px?: number
      left_px?: number
      right_px?: number
      visible_aspect?: number
    }
  }
  /**
   * The box is a plain list here and not a Box, so the compiler doesn't vouch for four numbers.
   */
  faces?: { faces?: { first_s?: number; last_s?: number; bbox_norm?: number[] }[] }
  typography?: unknown
}

/**
 * Detections count sightings and tracks count things followed over time: one car seen in 40
 * pictures can be 40 detections and a single track.
 */
interface ObjectClass {
  label?: string
  detections?: number
  tracks?: number
  first_s?: number
  max_confidence?: number
}

/**
 * Each label can name the model it came from, so answers of several models can stand in one list.
 */
interface ActionLabel {
  label?: string
  confidence?: number
  model?: string
}
