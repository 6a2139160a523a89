/** Who may call an operation. The client calls `public` and `anonymous` ones alone. */
export type OperationExposure =
  | 'anonymous'
  | 'public'
  | 'internal'
  | 'ops'
  | 'runner'
  | 'runner_bootstrap';

/**
 * Both `Row` and `OperationSpec` use this union, so a table row with another method, or one in
 * lower case, fails the type check at its `satisfies` clause. The spelling also matters to
 * `PostOperation`, which picks its rows by the exact literal 'POST'. A method that is added here
 * is allowed in every table at once, but it stays outside `PostOperation`, whose callers then
 * treat it as one that sets or removes.
 */
export type HttpMethod = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

/** One operation of the service's HTTP API. */
export interface OperationSpec {
  /** Module name, a point and a verb, as in `session.GetSession`. */
  readonly id: string;
  /**
   * The part of the id before its first point, so `session.GetSession` gives `session`. It is cut
   * out by `specs` and never written in a row, which keeps the two from drifting apart. It says
   * nothing certain about the path: `project.SessionDiff` belongs to `project` although its path
   * begins with `/v1/sessions`, and `modelquota.GetManagedQuota` lies below `/v1/me`.
   */
  readonly module: string;
  /**
   * Needed together with `path` to tell operations apart, since several share one path: `/v1/me`
   * is read with GET by `account.GetMe` and changed with PATCH by `account.UpdateProfile`. Here
   * the type is the whole union, because the literal of the row is widened on its way through
   * `specs`. Code that must know at compile time whether an operation is a POST therefore needs
   * `PostOperation`, not this field.
   */
  readonly method: HttpMethod;
  /** Below the API base; `{name}` stands for the request field of that name. */
  readonly path: string;
  readonly exposure: OperationExposure;
  /**
   * True for `messaging.Connect` alone, whose row reads GET `/v1/ws` because a WebSocket begins as
   * an HTTP GET that is then upgraded. Without this flag it would look like an ordinary read. It
   * is false, not absent, for all the others. The socket of the machines, MACHINE_SOCKET_PATH, has
   * no row in these tables and so isn't found by this flag.
   */
  readonly webSocket: boolean;
  /**
   * Names of the request fields that belong in the query string, spelled as the service expects
   * them. The list is empty, never absent, when the row has none, so it can be walked without a
   * check. Fields that fill a `{name}` in the path aren't repeated here: `session.ListSessions`
   * takes `project_id` from its path and lists `include_archived`, `page` and `limit`. It isn't
   * bound to GET either, as `connector.Revoke` is a DELETE with `revision`.
   */
  readonly query: readonly string[];
}

/** Id, method, path and, where there are any, query keys. */
type Row = readonly [id: string, method: HttpMethod, path: string, query?: readonly string[]];

/**
 * `as const` keeps each id and method as a literal type, and `satisfies` checks the shape of the
 * rows without widening them. Annotating the constant as `readonly Row[]` instead would turn the
 * ids into plain `string`, and `ListedOperation` would then accept any text. The same holds for
 * the two tables below. Paths here don't all begin with `/v1`: `/healthz` and
 * `/callbacks/v1/payment` stand directly below the API base, so no code may put that prefix in
 * front or rely on it.
 */
const ANONYMOUS_ROWS = [
  ['meta.Health', 'GET', '/healthz'],
  ['account.ExchangeToken', 'POST', '/v1/auth/exchange'],
  ['tenant.GetClientVersions', 'GET', '/v1/client-versions'],
  ['billing.HandlePaymentCallback', 'POST', '/callbacks/v1/payment'],
  ['preview.RelayJWKS', 'GET', '/.well-known/qd-relay-jwks.json'],
  ['preview.RelayDial', 'POST', '/relay-api/v1/tunnels:dial'],
  ['preview.RelaySync', 'POST', '/relay-api/v1/streams:sync'],
  ['stubs.IssueDevToken', 'POST', '/dev/v1/token'],
  ['stubs.JWKS', 'GET', '/.well-known/jwks.json'],
] as const satisfies readonly Row[];

/**
 * A name in braces must match the request field letter for letter, which the compiler doesn't
 * check: most are in snake case, but the queued messages use `{clientMsgId}`, as `ClientMessage`
 * spells it. A placeholder may be followed directly by a colon and a verb, as in
 * `/v1/sessions/{session_id}:archive`, so it ends at its brace and not at the next slash. Ids must
 * be unique across this table and ANONYMOUS_ROWS, because both go into one record, where a later
 * row silently replaces an earlier one with the same id.
 */
const PUBLIC_ROWS = [
  ['account.GetMe', 'GET', '/v1/me'],
  ['account.UpdateProfile', 'PATCH', '/v1/me'],
  ['account.SetOnboarding', 'PUT', '/v1/me/onboarding'],
  ['account.IssueSubKey', 'POST', '/v1/me/credentials:issue-subkey'],
  ['account.ConnectSubscription', 'POST', '/v1/me/credentials:connect-subscription'],
  ['account.DeleteKelvaneData', 'POST', '/v1/me:delete-data'],
  ['account.GetModelConfig', 'GET', '/v1/me/model-config'],
  ['account.PutByok', 'PUT', '/v1/me/model-config/byok'],
  ['account.DeleteByok', 'DELETE', '/v1/me/model-config/byok'],
  ['account.ListByoks', 'GET', '/v1/me/model-config/byoks'],
  ['account.AddByok', 'POST', '/v1/me/model-config/byoks'],
  ['account.UpdateByok', 'PUT', '/v1/me/model-config/byoks/{byok_id}'],
  ['account.RemoveByok', 'DELETE', '/v1/me/model-config/byoks/{byok_id}'],
  ['account.ListByokVendorModels', 'POST', '/v1/me/model-config/byok:list-models'],
  ['account.DisconnectSubscription', 'DELETE', '/v1/me/model-config/subscriptions/{account_id}'],
  ['account.RenameSubscription', 'PATCH', '/v1/me/model-config/subscriptions/{account_id}'],
  ['account.ConnectKeySubscription', 'POST', '/v1/me/model-config/subscriptions:connect-key'],
  [
    'account.ReplaceSubscriptionKey',
    'POST',
    '/v1/me/model-config/subscriptions/{account_id}:replace-key',
  ],
  [
    'account.SetDefaultSubscription',
    'POST',
    '/v1/me/model-config/subscriptions/{account_id}:set-default',
  ],
  ['account.UpdatePlatformModels', 'PUT', '/v1/me/model-config/platform'],
  [
    'account.SetSubscriptionAssistantModel',
    'PUT',
    '/v1/me/model-config/subscriptions/{account_id}/assistant-model',
  ],
  ['account.SelectModelSource', 'POST', '/v1/me/model-config:select-source'],
  ['account.SetByokFallback', 'PUT', '/v1/me/model-config/byok-fallback'],
  ['account.StartSubscriptionLogin', 'POST', '/v1/me/model-config/subscription-logins'],
  ['account.GetSubscriptionLogin', 'GET', '/v1/me/model-config/subscription-logins/{login_id}'],
  [
    'account.SubmitSubscriptionLoginCode',
    'POST',
    '/v1/me/model-config/subscription-logins/{login_id}:submit-code',
  ],
  [
    'account.CancelSubscriptionLogin',
    'POST',
    '/v1/me/model-config/subscription-logins/{login_id}:cancel',
  ],
  ['account.GetBalance', 'GET', '/v1/me/balance'],
  ['account.SetManagedFallback', 'PUT', '/v1/me/model-config/managed-fallback'],
  ['workspace.Get', 'GET', '/v1/workspaces/current', ['workspace_id']],
  ['workspace.UpdateSettings', 'PATCH', '/v1/workspaces/{workspace_id}/settings'],
  ['workspace.GetSidebarPrefs', 'GET', '/v1/workspaces/{workspace_id}/sidebar-prefs'],
  ['workspace.UpdateSidebarPrefs', 'PATCH', '/v1/workspaces/{workspace_id}/sidebar-prefs'],
  [
    'lifecycle.GetEnvironment',
    'GET',
    '/v1/workspaces/{workspace_id}/environment',
    ['reason', 'confirm'],
  ],
  ['lifecycle.ListGeos', 'GET', '/v1/geos', ['os_family', 'size_tier']],
  ['project.CreateProject', 'POST', '/v1/projects'],
  ['project.ListProjects', 'GET', '/v1/projects', ['workspace_id', 'page']],
  ['project.GetProject', 'GET', '/v1/projects/{project_id}'],
  ['project.DeleteProject', 'DELETE', '/v1/projects/{project_id}'],
  ['project.UpdateProject', 'PATCH', '/v1/projects/{project_id}'],
  ['project.AttachSource', 'POST', '/v1/projects/{project_id}/sources'],
  ['project.DetachSource', 'DELETE', '/v1/projects/{project_id}/sources/{source_id}'],
  ['project.RecommendEnvDefinition', 'POST', '/v1/projects/{project_id}/env-definitions:recommend'],
  ['project.RunSetup', 'POST', '/v1/projects/{project_id}/env-definitions:run-setup'],
  ['project.PublishEnvDefinition', 'POST', '/v1/projects/{project_id}/env-definitions:publish'],
  ['project.SessionDiff', 'GET', '/v1/sessions/{session_id}/diff', ['range']],
  ['project.GetUnpushedChanges', 'GET', '/v1/projects/{project_id}/unpushed-changes'],
  ['project.ExportProject', 'POST', '/v1/projects/{project_id}/exports'],
  ['project.GetProjectExport', 'GET', '/v1/projects/{project_id}/exports/{operation_id}'],
  ['project.ListCommits', 'GET', '/v1/projects/{project_id}/commits', ['path', 'cursor', 'limit']],
  ['project.GetCommit', 'GET', '/v1/projects/{project_id}/commits/{sha}'],
  ['project.ListEnvDefinitions', 'GET', '/v1/projects/{project_id}/env-definitions'],
  ['project.GetSetupLog', 'GET', '/v1/projects/{project_id}/setup-log', ['cursor']],
  ['project.ListFiles', 'GET', '/v1/projects/{project_id}/files', ['session_id', 'path']],
  ['project.ReadFile', 'GET', '/v1/projects/{project_id}/file-content', ['session_id', 'path']],
  ['project.ListReplicas', 'GET', '/v1/projects/{project_id}/replicas'],
  ['project.Pin', 'POST', '/v1/projects/{project_id}:pin'],
  ['project.Unpin', 'POST', '/v1/projects/{project_id}:unpin'],
  ['project.PullSource', 'POST', '/v1/projects/{project_id}/sources/{source_id}:pull'],
  ['session.CreateSession', 'POST', '/v1/sessions'],
  ['session.GetSession', 'GET', '/v1/sessions/{session_id}'],
  ['session.Delete', 'DELETE', '/v1/sessions/{session_id}'],
  [
    'session.ListSessions',
    'GET',
    '/v1/projects/{project_id}/sessions',
    ['include_archived', 'page', 'limit'],
  ],
  ['session.SendMessage', 'POST', '/v1/sessions/{session_id}/messages'],
  ['session.AnswerApproval', 'POST', '/v1/approvals/{approval_id}:answer'],
  ['session.StopSubagent', 'POST', '/v1/sessions/{session_id}/subagents/{tool_call_id}:stop'],
  ['session.StopTurn', 'POST', '/v1/sessions/{session_id}:stop-turn'],
  ['session.CancelRun', 'POST', '/v1/sessions/{session_id}:cancel-run'],
  ['session.Archive', 'POST', '/v1/sessions/{session_id}:archive'],
  ['session.Restore', 'POST', '/v1/sessions/{session_id}:restore'],
  ['session.Fork', 'POST', '/v1/sessions/{session_id}:fork'],
  ['session.CancelQueue', 'POST', '/v1/sessions/{session_id}:cancel-queue'],
  ['session.EditMessage', 'POST', '/v1/sessions/{session_id}/messages/{seq}:edit'],
  ['session.ListQueuedMessages', 'GET', '/v1/sessions/{session_id}/queued-messages'],
  ['session.UpdateQueuedMessage', 'PUT', '/v1/sessions/{session_id}/queued-messages/{clientMsgId}'],
  [
    'session.WithdrawQueuedMessage',
    'DELETE',
    '/v1/sessions/{session_id}/queued-messages/{clientMsgId}',
  ],
  ['session.ReorderQueuedMessages', 'POST', '/v1/sessions/{session_id}/queued-messages:reorder'],
  [
    'session.SteerQueuedMessage',
    'POST',
    '/v1/sessions/{session_id}/queued-messages/{clientMsgId}:steer',
  ],
  [
    'session.ResumeQueuedMessage',
    'POST',
    '/v1/sessions/{session_id}/queued-messages/{clientMsgId}:resume',
  ],
  ['session.ResumeQueuedMessages', 'POST', '/v1/sessions/{session_id}/queued-messages:resume'],
  ['session.OpenSideChat', 'POST', '/v1/sessions/{session_id}/side-chats'],
  ['session.GetSideChat', 'GET', '/v1/side-chats/{side_chat_id}'],
  ['session.SendSideChatMessage', 'POST', '/v1/side-chats/{side_chat_id}/messages'],
  ['session.StopSideChat', 'POST', '/v1/side-chats/{side_chat_id}:stop'],
  ['session.CloseSideChat', 'POST', '/v1/side-chats/{side_chat_id}:close'],
  [
    'session.ListRecentSessions',
    'GET',
    '/v1/sessions',
    [
      'workspace_id',
      'project_id',
      'per_project_limit',
      'pinned',
      'standalone',
      'state',
      'updated_after',
      'include_archived',
      'q',
      'cursor',
      'limit',
    ],
  ],
  [
    'session.ListSlashCommands',
    'GET',
    '/v1/slash-commands',
    [
      'session_id',
      'workspace_id',
      'project_id',
      'harness',
      'runner_machine_id',
      'exec_machine_id',
      'lang',
    ],
  ],
  ['session.ListSessionSources', 'GET', '/v1/sessions/{session_id}/sources', ['limit']],
  ['session.CreateAttachmentUpload', 'POST', '/v1/sessions/{session_id}/attachments'],
  ['session.GetAttachmentURL', 'GET', '/v1/sessions/{session_id}/attachments/{attachment_id}/url'],
  ['session.SetPermissionMode', 'PUT', '/v1/sessions/{session_id}/permission-mode'],
  ['session.SetUltracode', 'PUT', '/v1/sessions/{session_id}/ultracode'],
  ['session.Rename', 'POST', '/v1/sessions/{session_id}:rename'],
  ['session.Pin', 'POST', '/v1/sessions/{session_id}:pin'],
  ['session.Unpin', 'POST', '/v1/sessions/{session_id}:unpin'],
  ['session.MoveToProject', 'POST', '/v1/sessions/{session_id}:move-to-project'],
  ['session.NoteRegroup', 'POST', '/v1/sessions/{session_id}:note-regroup'],
  ['session.SwitchModel', 'POST', '/v1/sessions/{session_id}:switch-model'],
  ['session.PreviewSwitchModel', 'POST', '/v1/sessions/{session_id}:preview-switch-model'],
  ['session.ExportSessionShare', 'POST', '/v1/sessions/{session_id}:export-share'],
  ['session.CreateSessionImport', 'POST', '/v1/session-imports'],
  ['session.GetSessionImport', 'GET', '/v1/session-imports/{import_id}'],
  ['session.CommitSessionImport', 'POST', '/v1/session-imports/{import_id}:commit'],
  ['session.LookupSessionImports', 'POST', '/v1/session-imports:lookup'],
  ['session.ListImportOrigins', 'GET', '/v1/session-import-origins'],
  [
    'messaging.FetchMessages',
    'GET',
    '/v1/sessions/{session_id}/messages',
    ['since_seq', 'limit', 'include_superseded', 'before_seq', 'tail', 'max_bytes', 'max_turns'],
  ],
  ['messaging.Connect', 'GET', '/v1/ws'],
  ['connector.Authorize', 'POST', '/v1/connectors'],
  ['connector.ListGrants', 'GET', '/v1/connectors'],
  ['connector.ListConnectorCatalog', 'GET', '/v1/connectors/catalog'],
  ['connector.AddRepos', 'POST', '/v1/connectors/{connector_ref}/repos'],
  ['connector.GetConnectorAccess', 'GET', '/v1/connectors/{connector_ref}/access'],
  ['connector.SetConnectorTool', 'PUT', '/v1/connectors/{connector_ref}/access/tools/{tool_id}'],
  ['connector.Revoke', 'DELETE', '/v1/connectors/{connector_ref}', ['revision']],
  [
    'connector.ListGithubRepos',
    'GET',
    '/v1/connectors/{connector_ref}/github-repos',
    ['owner', 'q', 'limit', 'refresh', 'cursor'],
  ],
  ['connector.CreateGithubRepo', 'POST', '/v1/connectors/{connector_ref}/github-repos'],
  ['connector.StartConnect', 'POST', '/v1/connectors:start'],
  ['connector.StartGithubConnect', 'POST', '/v1/connectors:start-github'],
  ['connector.StartGmailConnect', 'POST', '/v1/connectors:start-gmail'],
  ['connector.FinishConnect', 'POST', '/v1/connectors:finish'],
  ['secrets.PutSecret', 'PUT', '/v1/secrets'],
  ['secrets.ListSecrets', 'GET', '/v1/secrets', ['scope', 'scope_id']],
  ['secrets.RotateSecret', 'POST', '/v1/secrets/{secret_id}:rotate'],
  ['secrets.DeleteSecret', 'DELETE', '/v1/secrets/{secret_id}'],
  ['billing.ListPlans', 'GET', '/v1/plans', ['include_off_sale']],
  ['billing.CreateOrder', 'POST', '/v1/orders'],
  [
    'billing.ListOrders',
    'GET',
    '/v1/orders',
    ['from', 'to', 'user_id', 'status', 'gift_status', 'cursor', 'limit'],
  ],
  ['billing.GetSubscription', 'GET', '/v1/subscription', ['workspace_id']],
  ['billing.SetAutoRenew', 'POST', '/v1/subscriptions/{subscription_id}:set-auto-renew'],
  ['billing.CancelAtPeriodEnd', 'POST', '/v1/subscription:cancel-at-period-end'],
  ['billing.ResumeSubscription', 'POST', '/v1/subscription:resume'],
  ['billing.CreatePortalSession', 'POST', '/v1/billing/portal-sessions'],
  ['preview.OpenSite', 'POST', '/v1/previews:site'],
  ['preview.OpenFile', 'POST', '/v1/previews:file'],
  ['preview.ListPorts', 'GET', '/v1/previews/ports', ['project_id']],
  ['preview.CreateShare', 'POST', '/v1/shares'],
  ['preview.ListShares', 'GET', '/v1/shares', ['project_id', 'status', 'cursor', 'limit']],
  ['preview.RevokeShare', 'POST', '/v1/shares:revoke'],
  ['preview.GetDesktopStatus', 'GET', '/v1/desktop/status', ['workspace_id']],
  ['preview.GetDesktopSnapshot', 'GET', '/v1/desktop/snapshot', ['workspace_id', 'w']],
  ['preview.OpenDesktop', 'POST', '/v1/desktop:open'],
  ['preview.ReleaseDesktopControl', 'POST', '/v1/desktop:release-control'],
  [
    'notify.ListNotifications',
    'GET',
    '/v1/notifications',
    ['channel', 'unread_only', 'after', 'cursor', 'limit'],
  ],
  ['notify.ListPushDevices', 'GET', '/v1/push/devices'],
  ['notify.RegisterPushDevice', 'POST', '/v1/push/devices'],
  ['notify.UnregisterPushDevice', 'POST', '/v1/push/devices:unregister'],
  ['notify.GetNotificationPreferences', 'GET', '/v1/notification-preferences'],
  ['notify.UpdateNotificationPreferences', 'POST', '/v1/notification-preferences'],
  ['notify.MarkRead', 'POST', '/v1/notifications:read'],
  ['config.GetConfig', 'GET', '/v1/configs', ['scope', 'scope_id']],
  ['config.PutConfig', 'PUT', '/v1/configs'],
  [
    'usage.Query',
    'GET',
    '/v1/usage',
    [
      'from',
      'to',
      'group_by',
      'source',
      'sources',
      'split_credential',
      'workspace_id',
      'project_id',
      'tz',
    ],
  ],
  ['catalog.ListManifests', 'GET', '/v1/catalog/harnesses'],
  [
    'catalog.GetEffectiveCapabilities',
    'GET',
    '/v1/catalog/effective-capabilities',
    ['workspace_id', 'harness'],
  ],
  [
    'catalog.ListModels',
    'GET',
    '/v1/catalog/models',
    ['harness', 'credential_source', 'include_retired'],
  ],
  ['catalog.ListModelChoices', 'GET', '/v1/catalog/model-choices', ['harness']],
  ['catalog.ListProjectTemplates', 'GET', '/v1/catalog/project-templates'],
  ['plugin.ListPlugins', 'GET', '/v1/plugins', ['harness', 'harness_version']],
  ['plugin.SavePlugin', 'POST', '/v1/plugins'],
  ['plugin.SetPluginEnabled', 'POST', '/v1/plugins:set-enabled'],
  ['plugin.DeletePlugin', 'POST', '/v1/plugins:delete'],
  ['plugin.ListInventory', 'GET', '/v1/plugins/inventory', ['workspace_id', 'machine_id']],
  [
    'schedule.ListSchedules',
    'GET',
    '/v1/schedules',
    ['project_id', 'session_id', 'scope', 'cursor', 'limit'],
  ],
  ['schedule.UpsertSchedule', 'POST', '/v1/schedules'],
  ['schedule.Toggle', 'POST', '/v1/schedules:toggle'],
  ['schedule.RunNow', 'POST', '/v1/schedules:run-now'],
  ['schedule.ConfirmDraft', 'POST', '/v1/schedules:confirm-draft'],
  ['schedule.DiscardDraft', 'POST', '/v1/schedules:discard-draft'],
  ['schedule.DeleteSchedule', 'POST', '/v1/schedules:delete'],
  ['schedule.ListRuns', 'GET', '/v1/schedule-runs', ['task_id']],
  ['upload.Begin', 'POST', '/v1/uploads'],
  ['upload.ChunkURL', 'POST', '/v1/uploads:chunk-url'],
  ['upload.Commit', 'POST', '/v1/uploads:commit'],
  ['upload.Get', 'GET', '/v1/uploads/{upload_id}'],
  ['upload.GetDownloadURL', 'GET', '/v1/uploads/{upload_id}/download-url'],
  ['modelquota.GetManagedQuota', 'GET', '/v1/me/managed-quota'],
  ['assistant.GetAssistantModels', 'GET', '/v1/assistant/models'],
  ['assistant.GetSystemTaskModels', 'GET', '/v1/assistant/system-task-models'],
  ['machine.ListMachines', 'GET', '/v1/machines', ['workspace_id']],
  ['machine.RenameMachine', 'PATCH', '/v1/machines/{machine_id}'],
  ['machine.RevokeMachine', 'POST', '/v1/machines/{machine_id}:revoke'],
  ['machine.GetMachinePolicy', 'GET', '/v1/machines/{machine_id}/policy', ['workspace_id']],
  [
    'machine.ListExecRecords',
    'GET',
    '/v1/machines/{machine_id}/exec-records',
    ['workspace_id', 'limit', 'session_id', 'cursor'],
  ],
  ['machine.SetInventorySync', 'PUT', '/v1/machines/{machine_id}/inventory-sync'],
  ['machine.RequestProjectScan', 'POST', '/v1/project-scans'],
  ['machine.GetProjectScan', 'GET', '/v1/project-scans/{scan_id}'],
  ['machine.RequestProjectImport', 'POST', '/v1/project-scans/{scan_id}:import'],
  ['sync.GetSyncSettings', 'GET', '/v1/sync/settings', ['project_id', 'session_id']],
  ['sync.PutSyncSettings', 'PUT', '/v1/sync/settings'],
  ['sync.ListSyncOverrides', 'GET', '/v1/sync/overrides'],
  ['sync.ListDevices', 'GET', '/v1/devices'],
  ['sync.RegisterDevice', 'POST', '/v1/devices'],
] as const satisfies readonly Row[];

/**
 * These rows become a record of their own and aren't part of `kelvaneOperations`, so a lookup
 * there alone finds nothing for `account.SetAutoSourceFallback`. Their ids do count in
 * `ListedOperation`, which lets typed callers name them like any other. Moving a row to
 * PUBLIC_ROWS therefore leaves that type as it is and changes only the record in which the
 * operation is found. Its exposure is `public` in both places.
 */
const PENDING_ROWS = [
  ['account.SetAutoSourceFallback', 'PUT', '/v1/me/model-config/auto-fallback'],
] as const satisfies readonly Row[];

/** The id of an operation in these tables. */
export type ListedOperation = ListedRow[0];

/**
 * The union of the exact tuple types of all rows, such as `readonly ['account.GetMe', 'GET',
 * '/v1/me']`. Index 0 of it gives the ids, and `PostOperation` filters it by the second element.
 * Rows have three or four elements, depending on their query keys, which is why that filter ends
 * in `...unknown[]`: a pattern of three elements would drop every POST row that had query keys. A
 * further table must be added to this union, or its ids are unknown to both types.
 */
type ListedRow =
  | (typeof ANONYMOUS_ROWS)[number]
  | (typeof PUBLIC_ROWS)[number]
  | (typeof PENDING_ROWS)[number];

/** The id of an operation that may do something more each time. The other methods set or remove. */
export type PostOperation = Extract<ListedRow, readonly [string, 'POST', ...unknown[]]>[0];

/**
 * Turns a table into pairs of id and spec, the form that `Object.fromEntries` takes. The parameter
 * type accepts any of the tables but forgets their literals, so the ids come out as plain `string`
 * and the finished records can't check an id at compile time. That is the task of
 * `ListedOperation`, which reads the tables directly. Pairs keep the order of the rows, and
 * duplicates aren't looked for. It runs while the module loads, so the tables must be defined
 * above the records that call it.
 */
function specs(exposure: OperationExposure, rows: readonly Row[]): [string, OperationSpec][] {
  // The default `[]` stands in for a missing fourth element. Where a row has one, `query` is the
  // table's own array and not a copy, so a spec must be treated as read-only. For
  // `session.GetSession` the point is at index 7, and `slice(0, 7)` gives `session`. Each id needs
  // a point: without one `indexOf` returns -1, and `slice(0, -1)` would merely cut off the last
  // letter, making `Healt` of `Health`. `Row` allows any string as id, so the compiler doesn't
  // notice that.
  return rows.map(([id, method, path, query = []]) => [
    id,
    {
      id,
      module: id.slice(0, id.indexOf('.')),
      method,
      path,
      exposure,
      webSocket: id === 'messaging.Connect',
      query,
    },
  ]);
}

/** The service's HTTP API, by operation id. Look ids up among its own keys only. */
export const kelvaneOperations: Readonly<Record<string, OperationSpec>> = Object.fromEntries([
  ...specs('anonymous', ANONYMOUS_ROWS),
  ...specs('public', PUBLIC_ROWS),
]);

/**
 * Operations that the service offers and its table, `PUBLIC_ROWS`, doesn't list yet. A row of the table
 * counts first. A new operation belongs in `PUBLIC_ROWS`.
 */
export const PENDING_OPERATIONS: Readonly<Record<string, OperationSpec>> = Object.fromEntries(
  specs('public', PENDING_ROWS),
);
