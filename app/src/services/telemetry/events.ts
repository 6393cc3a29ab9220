/**
 * NAME     events: the names of what the local event sink may record
 * PURPOSE  A misspelt name fails at once instead of being stored.
 * SCOPE    EVENT_GROUPS, ALL_EVENTS
 */
export const EVENT_GROUPS = {
  lifecycle: [
    "app_opened",
    "app_switch",
    "app_error",
    "app_update_required",
    "app_server_exited",
    "app_start_time",
    "memory_footprint",
  ],
  identity: [
    "user_opened",
    "user_message_sent",
    "user_prompt",
    "user_acted_while_waiting",
    "user_facing_message",
  ],
  onboarding: [
    "onboarding_started",
    "onboarding_pin",
    "onboarding_step_hello",
    "onboarding_step_circle",
    "onboarding_step_capture",
    "onboarding_tutorial_started",
    "onboarding_tutorial_step_completed",
    "onboarding_tutorial_draw",
    "onboarding_tutorial_draw_tool_ran",
  ],
  permissions: [
    "permission_flow_shown",
    "permission_flow_completed",
    "permission_step_shown",
    "permission_granted",
    "permission_denied",
    "permission_native_prompt_triggered",
  ],
  agent: [
    "agent_started",
    "agent_run",
    "agent_prompt",
    "agent_tool",
    "agent_thread",
    "agent_used_integration",
    "agent_computer_use",
    "agent_extra_effort_required",
    "agent_turn_lease_required",
  ],
  realtime: [
    "realtime_session_opened",
    "realtime_typed_turn",
    "realtime_model_from_mint",
    "realtime_higher_model_delegation",
    "realtime_engine_start_failed",
    "realtime_audio",
    "realtime_audio_route_changed",
    "realtime_output_route_changed",
    "realtime_always_on_echo_cancellation",
  ],
} as const;

export type EventName = (typeof EVENT_GROUPS)[keyof typeof EVENT_GROUPS][number];

export const ALL_EVENTS: readonly EventName[] = Object.values(EVENT_GROUPS).flat();
