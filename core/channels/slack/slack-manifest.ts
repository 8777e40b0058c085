/** What the owner pastes into Slack to create the app through which a vorl speaks. */
export function slackManifest(name: string) {
  // The bot events and read scopes belong together: `app_mention` needs `app_mentions:read`, and
  // `message.im` needs `im:history`. `im:write` lets `conversations.open` run, `users:read` lets
  // `users.info` run, and `chat:write.customize` lets a post carry the vorl's name. Socket mode
  // makes a request URL needless.
  return {
    display_information: { name, description: `${name}, your Kelvo vorl`, background_color: '#1d1d1f' },
    features: {
      app_home: { messages_tab_enabled: true, messages_tab_read_only_enabled: false },
      bot_user: { display_name: name, always_online: true },
    },
    oauth_config: {
      scopes: {
        bot: [
          'app_mentions:read',
          'chat:write',
          'chat:write.customize',
          'im:history',
          'im:read',
          'im:write',
          'users:read',
        ],
      },
    },
    settings: {
      event_subscriptions: { bot_events: ['app_mention', 'message.im'] },
      interactivity: { is_enabled: true },
      socket_mode_enabled: true,
      org_deploy_enabled: false,
      token_rotation_enabled: false,
    },
  };
}
