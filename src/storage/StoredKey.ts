/** What the settings store keeps, each name letter for letter as devices have it. */
type PlainName =
  | 'BackgroundService'
  | 'account_profiles'
  | 'active_account_id'
  | 'active_base_url'
  | 'active_bootstrap_diagnostic_code'
  | 'active_bootstrap_trust_expires_at'
  | 'active_bootstrap_trusted'
  | 'active_channel_id'
  | 'active_channel_name'
  | 'active_connection_code'
  | 'active_customer_panel_code'
  | 'active_restriction'
  | 'active_server_id'
  | 'active_socket_url'
  | 'api_refresh_session_present'
  | 'api_session_expires_at'
  | 'api_session_present'
  | 'app_on_screen_at'
  | 'app_permissions'
  | 'app_running'
  | 'app_theme_mode'
  | 'app_update_last_answer'
  | 'app_update_last_answer_at'
  | 'approved_map_tile_url_template'
  | 'audio_headset_mic_checks_v1'
  | 'audio_headset_mic_for_bluetooth'
  | 'audio_route_person_chose'
  | 'auth_mode'
  | 'avatar_privacy'
  | 'battery_limits_asked'
  | 'branch_for_address'
  | 'call_notice_pending_action'
  | 'call_ringback'
  | 'call_ringing_now'
  | 'call_ringtone'
  | 'call_watch_last_ring'
  | 'calls_on_channel'
  | `channel_invite_notice_${'owner' | 'payload' | 'raised_at' | 'title'}`
  | 'channel_invite_pending_action'
  | 'channel_invite_pending_join'
  | 'chat_drafts'
  | 'chat_groups_for_me'
  | `chat_opened_up_to_${string}`
  | 'chat_recent_emoji'
  | `chat_unsent_${string}`
  | 'coming_and_going_closed_at'
  | 'coming_and_going_install'
  | `coming_and_going_last_${'lat' | 'lng' | 'place_at'}`
  | 'connected_system'
  | 'connection_warnings'
  | 'customer_bootstrap_config'
  | 'customer_bootstrap_config_cached_at'
  | 'customer_channel_cache'
  | 'customer_coming_and_going_v1'
  | 'customer_finder_observations_v1'
  | 'customer_offline_payload_queue_v1'
  | 'display_name'
  | `emergency_alert_notice_${number}`
  | 'full_screen_calls_asked'
  | 'headset_check_runs_v1'
  | 'headset_check_turned_mic_on'
  | `hotkey_${OfAChosenKey}`
  | 'invite_outcomes_said'
  | 'is_muted'
  | 'is_user_login'
  | 'kept_decisions'
  | `local_profile_avatar_${'bytes' | 'path' | 'preset' | 'rotation' | 'scale'}`
  | 'microphone_asked_after_sign_in'
  | 'must_change_password'
  | `my_${'bio' | 'handle' | 'rank' | 'role' | 'team' | 'team_rank' | 'user_id'}`
  | 'newest_seen_decision'
  | 'on_a_team'
  | 'own_sos_raised_at'
  | 'password_from'
  | 'permission_refusals_location'
  | 'phone_keys_learned'
  | `prepared_messages_${'global' | 'groups' | 'mine_too' | 'on' | 'operator' | 'private' | 'revision'}`
  | 'room_name'
  | `said_once_${string}`
  | 'seen_rank'
  | 'seen_team_rank'
  | 'server_profiles'
  | `shake_${'mag' | 'x' | 'y' | 'z'}_threshold_g`
  | 'shake_enabled'
  | 'shake_sensor_learned'
  | 'shake_simple_mode'
  | 'socket_id'
  | 'sos_countdown_active'
  | 'sos_countdown_deadline_utc'
  | 'sos_countdown_started_utc'
  | `sos_hotkey_${OfAChosenKey}`
  | 'sos_timer'
  | 'sound_call_connected'
  | 'sound_call_ringback'
  | 'sound_channel_change'
  | 'sound_channel_presence'
  | 'sound_dial_tick'
  | 'sound_hand_raised'
  | 'sound_incoming_call'
  | 'sound_message'
  | `sound_message_${'branch' | 'channel' | 'private' | 'team'}`
  | 'sound_notification'
  | 'sound_ptt_hold'
  | 'sound_ptt_release'
  | 'sound_sent'
  | 'sound_sos_alert'
  | 'sound_to_connected_device'
  | 'sound_whisper'
  | 'sounds'
  | `speech_q_${string}`
  | 'speech_visitor_lease'
  | `tts_autoplay_${'branch' | 'channel' | 'private' | 'team'}`
  | 'tts_connected_branch_settled'
  | 'tts_duck_channel_audio'
  | 'tts_enabled'
  | 'tts_language'
  | 'tts_languages_learned'
  | 'tts_message_filter'
  | 'tts_not_read_aloud'
  | 'tts_notices_enabled'
  | 'tts_operator_alerts_enabled'
  | `tts_read_up_to_${string}`
  | 'tts_repeat_count'
  | 'tts_repeat_interval_seconds'
  | 'tts_said_recently'
  | 'tts_say_who_sent_it'
  | 'tts_temporary_mute_until'
  | 'tts_velmora_enabled'
  | 'typed_server_address'
  | 'upload_limit_mb'
  | 'video_size_choice'
  | 'wake_answered'
  | 'wake_cursor'
  | 'wake_cursor_owner'
  | 'wake_floor'
  | 'whisper';

/**
 * These endings are shared by the `hotkey_` and `sos_hotkey_` names, so one member here stands for
 * two stored names: 'code' gives both `hotkey_code` and `sos_hotkey_code`. Adding or renaming a
 * member changes both sets at once. A rename moves nothing on a device: the value stays under its
 * old name, which the types then no longer accept.
 */
type OfAChosenKey =
  | 'code'
  | 'enabled'
  | 'scan'
  | 'transport'
  | 'device_descriptor'
  | 'device_fingerprint'
  | 'button_fingerprint'
  | 'canonical_button_fingerprint';

/**
 * No name here also fits a name of the plain union, so the compiler can tell the two kinds apart
 * from the key alone. Moving a name to the other union makes the calls that pass it literally fail
 * to compile, but what a device already holds under it stays where it was written. The
 * `rtc_admission_` pattern stands for four separate names, such as `rtc_admission_token`.
 */
type SecretName =
  | 'api_refresh_token'
  | 'api_token'
  | 'api_token_expires_at'
  | 'api_token_type'
  | 'corvane_local_db_sqlcipher_key_v1'
  | 'customer_device_id'
  | `rtc_admission_${'channel_id' | 'expires_at' | 'signaling_url' | 'token'}`
  | 'saved_logins';

/** What belongs to an account or a server ends in `::` and its id. */
type Key<Name extends string> = Name | `${Name}::${string}`;

/**
 * `Key` is spread over the whole union, so a name passes bare or with `::` and more text:
 * 'my_role' and 'my_role::42' fit, 'my_role:42' does not. The text after `::` may even be empty,
 * so a caller has to make sure that it has an id. Names that end in an open string, such as
 * `said_once_`, take any ending, while `emergency_alert_notice_` takes a number only.
 */
export type PlainKey = Key<PlainName>;
/**
 * 'api_token::a' fits this type and is refused where a `PlainKey` is expected, and 'my_role::a'
 * the other way round. Both types exist only while compiling: a key that is cast or put together
 * as a loose string is not checked by them when the program runs.
 */
export type SecretKey = Key<SecretName>;
