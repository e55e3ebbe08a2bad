import type { ComponentType } from 'react'
import type { ChatRole } from '@/making/chat/messages'
import { BlockedEngineCard } from '../cards/BlockedEngineCard'
import { CostConfirmCard } from '../cards/CostConfirmCard'
import { PlanReviewCard } from '../cards/PlanReviewCard'
import { ProQuestionsCard } from '../cards/ProQuestionsCard'
import { EditedVideoCard } from '../cards/pro/EditedVideoCard'
import { AnalysisPendingCard, RenderPendingCard } from '../cards/pro/PendingCards'
import { ProStepCard } from '../cards/pro/ProStepCard'
import { RestoredStepCard } from '../cards/RunStepCard'
import { RunSummaryCard } from '../cards/RunSummaryCard'
import { ToolCallChip } from '../cards/ToolCallChip'
import { TurnChangesCardView } from '../cards/TurnChangesCardView'
import { ReviewCard } from '../review/ReviewCard'
import type { CardProps } from '../useChatActions'
import { AssistantText, ErrorBox, Notice, TimingLine, WarningBox } from './texts'
import { UserMessageBubble } from './UserMessageBubble'

/** How each role is drawn; roles without an entry show their text. */
const VIEWS: { [Role in ChatRole]: ComponentType<CardProps<Role>> } = {
  auto_gate: CostConfirmCard,
  pro_questions: ProQuestionsCard,
  auto_blocked: BlockedEngineCard,
  auto_review: ReviewCard,
  auto_step: RestoredStepCard,
  run_step: RestoredStepCard,
  run_summary: RunSummaryCard,
  turn_changes: TurnChangesCardView,
  review_plan: PlanReviewCard,
  tool_call: ToolCallChip,
  system: ({ message }) =>
    message.isNotice ? <Notice message={message} /> : <AssistantText message={message} />,
  pro_step: ProStepCard,
  pro_video: EditedVideoCard,
  pro_render_pending: RenderPendingCard,
  pro_analysis_pending: AnalysisPendingCard,
  pro_timing: TimingLine,
  pro_error: ErrorBox,
  pro_warning: WarningBox,
  user: UserMessageBubble,
  model: AssistantText,
}

export function ChatMessageView(props: CardProps<ChatRole>) {
  const View = (VIEWS[props.message.role] ?? AssistantText) as ComponentType<CardProps<ChatRole>>
  return <View {...props} />
}
