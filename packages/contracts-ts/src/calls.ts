import type { AnswerApprovalRequest } from './approval.ts';
import type * as Billing from './billing.ts';
import type { EffectiveCapabilities } from './capabilities.ts';
import type { CommitDetail, ListCommitsResponse } from './commit.ts';
import type { PageRequest } from './common.ts';
import type { PermissionMode, ScopeConfig } from './config.ts';
import type * as Connector from './connector.ts';
import type * as Desktop from './desktop.ts';
import type { Device, ListDevicesResponse, RegisterDeviceRequest } from './device.ts';
import type { SessionDiffRange, SessionDiffResponse } from './diff.ts';
import type * as Env from './envDefinition.ts';
import type { QueuedMessage } from './events.ts';
import type * as Machines from './machine.ts';
import type { ClientMessage, SendMessageResponse } from './messages.ts';
import type * as Sources from './modelSources.ts';
import type * as Models from './models.ts';
import type { PreviewSwitchRequest, SwitchModelRequest, SwitchPreview } from './modelSwitch.ts';
import type * as Notifications from './notification.ts';
import type { ListedOperation } from './operations.ts';
import type * as Plugins from './plugin.ts';
import type * as Preview from './preview.ts';
import type * as Projects from './project.ts';
import type { ListFilesResponse, ProjectFileContent } from './projectFiles.ts';
import type { FetchMessagesRequest, FetchMessagesResponse } from './realtime.ts';
import type * as Schedules from './schedule.ts';
import type { ListSecretsResponse, SecretMeta } from './secret.ts';
import type * as Sessions from './session.ts';
import type * as Imports from './sessionImport.ts';
import type { CreateShareRequest, ListSharesResponse, Share } from './share.ts';
import type { SendSideChatMessageRequest, SideChat, SideChatTurn } from './sideChat.ts';
import type { NoteRegroupRequest, NoteRegroupResponse, SidebarPrefs } from './sidebar.ts';
import type { ListSlashCommandsRequest, ListSlashCommandsResponse } from './slashCommand.ts';
import type * as Sync from './sync.ts';
import type * as Uploads from './upload.ts';
import type { QueryUsageRequest, QueryUsageResponse } from './usage.ts';
import type * as Workspaces from './workspace.ts';

interface Call<Request, Answer> {
  request: Request;
  answer: Answer;
}

type Nothing = Record<string, never>;

/** What each operation takes and answers, as far as something here calls or answers it. */
export interface ServiceCalls {
  'tenant.GetClientVersions': Call<
    Nothing,
    { clients: { client: string; min_version?: string; recommended_version?: string }[] }
  >;
  'stubs.IssueDevToken': Call<
    { email?: string; device_id?: string },
    { access_token: string; expires_in: number; expires_at: number; user_id: string }
  >;

  'account.GetMe': Call<Nothing, Workspaces.User>;
  'account.UpdateProfile': Call<{ display_name: string }, Workspaces.User>;
  'account.DeleteKelvaneData': Call<{ user_id: string; confirm: string }, { operation_id: string }>;
  'account.IssueSubKey': Call<{ user_id: string }, { credential_ref: string }>;
  'account.GetModelConfig': Call<Nothing, Models.ModelConfig>;
  'account.AddByok': Call<Sources.PutByokRequest, Models.ByokConfig>;
  'account.UpdateByok': Call<Sources.UpdateByokRequest, Models.ByokConfig>;
  'account.RemoveByok': Call<{ byok_id: string }, void>;
  'account.ListByokVendorModels': Call<
    Sources.ListByokVendorModelsRequest,
    Sources.ListByokVendorModelsResponse
  >;
  'account.DisconnectSubscription': Call<AccountRef, Models.ModelConfig>;
  'account.RenameSubscription': Call<AccountRef & { name: string }, Models.ModelConfig>;
  'account.SetDefaultSubscription': Call<AccountRef, Models.ModelConfig>;
  'account.SetSubscriptionAssistantModel': Call<AccountRef & { model: string }, Models.ModelConfig>;
  'account.UpdatePlatformModels': Call<Sources.UpdatePlatformModelsRequest, Models.ModelConfig>;
  'account.SetManagedFallback': Call<{ enabled: boolean }, Models.ModelConfig>;
  'account.SetByokFallback': Call<{ enabled: boolean }, Models.ModelConfig>;
  'account.SetAutoSourceFallback': Call<{ enabled: boolean }, Models.ModelConfig>;
  'account.StartSubscriptionLogin': Call<
    Sources.StartSubscriptionLoginRequest,
    Sources.SubscriptionLogin
  >;
  'account.GetSubscriptionLogin': Call<{ login_id: string }, Sources.SubscriptionLogin>;
  'account.SubmitSubscriptionLoginCode': Call<
    { login_id: string; code: string },
    Sources.SubscriptionLogin
  >;
  'account.CancelSubscriptionLogin': Call<{ login_id: string }, void>;
  'account.GetBalance': Call<Nothing, Models.Balance>;
  'modelquota.GetManagedQuota': Call<Nothing, Sources.ManagedQuota>;
  'assistant.GetAssistantModels': Call<Nothing, Sources.AssistantModels>;
  'assistant.GetSystemTaskModels': Call<Nothing, Sources.SystemTaskModels>;

  'catalog.ListManifests': Call<Nothing, { items?: readonly Models.HarnessManifest[] }>;
  'catalog.GetEffectiveCapabilities': Call<WorkspaceRef, { items?: EffectiveCapabilities[] }>;
  'catalog.ListModels': Call<
    { harness?: string; credential_source?: string },
    { items?: Models.Model[] }
  >;
  'catalog.ListModelChoices': Call<{ harness: string }, Models.ModelChoices>;
  'catalog.ListProjectTemplates': Call<Nothing, Projects.ListProjectTemplatesResponse>;

  'workspace.Get': Call<Partial<WorkspaceRef>, Workspaces.Workspace>;
  'workspace.UpdateSettings': Call<
    WorkspaceRef & { settings: Workspaces.WorkspaceSettings & { name?: string } },
    Workspaces.Workspace
  >;
  'workspace.GetSidebarPrefs': Call<WorkspaceRef, SidebarPrefs>;
  'workspace.UpdateSidebarPrefs': Call<SidebarPrefs, SidebarPrefs>;
  'lifecycle.GetEnvironment': Call<WorkspaceRef, Workspaces.Environment>;
  'lifecycle.ListGeos': Call<
    { os_family?: string; size_tier?: string },
    Workspaces.ListGeosResponse
  >;

  'project.CreateProject': Call<Projects.CreateProjectRequest, Projects.Project>;
  'project.ListProjects': Call<Partial<WorkspaceRef>, Projects.ListProjectsResponse>;
  'project.GetProject': Call<ProjectRef, Projects.Project>;
  'project.UpdateProject': Call<Projects.UpdateProjectRequest, Projects.Project>;
  'project.DeleteProject': Call<ProjectRef, void>;
  'project.Pin': Call<ProjectRef, Projects.Project>;
  'project.Unpin': Call<ProjectRef, Projects.Project>;
  'project.AttachSource': Call<
    ProjectRef & { source: Projects.NewProjectSource },
    Projects.SourceRef
  >;
  'project.DetachSource': Call<ProjectRef & Projects.SourceRef, void>;
  'project.PullSource': Call<ProjectRef & Projects.SourceRef, Projects.SourceRef>;
  'project.GetUnpushedChanges': Call<ProjectRef, Projects.UnpushedChanges>;
  'project.ExportProject': Call<ProjectRef, Projects.ProjectExport>;
  'project.GetProjectExport': Call<ProjectRef & { operation_id: string }, Projects.ProjectExport>;
  'project.ListReplicas': Call<ProjectRef, Projects.ListReplicasResponse>;
  'project.RecommendEnvDefinition': Call<ProjectRef, Env.EnvDefinition>;
  'project.RunSetup': Call<Env.EnvDefinitionRequest, Env.RunSetupResponse>;
  'project.PublishEnvDefinition': Call<Env.EnvDefinitionRequest, Env.EnvDefinition>;
  'project.ListEnvDefinitions': Call<ProjectRef, Env.ListEnvDefinitionsResponse>;
  'project.GetSetupLog': Call<ProjectRef & { cursor?: string }, Env.SetupLog>;
  'project.SessionDiff': Call<SessionRef & { range: SessionDiffRange }, SessionDiffResponse>;
  'project.ListCommits': Call<
    ProjectRef & { path?: string; page?: PageRequest },
    ListCommitsResponse
  >;
  'project.GetCommit': Call<ProjectRef & { sha: string }, CommitDetail>;
  'project.ListFiles': Call<FilePlace & { path?: string }, ListFilesResponse>;
  'project.ReadFile': Call<FilePlace & { path: string }, ProjectFileContent>;

  'session.CreateSession': Call<Sessions.CreateSessionRequest, SessionRef>;
  'session.GetSession': Call<SessionRef, Sessions.Session>;
  'session.ListSessions': Call<ProjectRef & { page?: PageRequest }, Sessions.ListSessionsResponse>;
  'session.ListRecentSessions': Call<
    Sessions.ListRecentSessionsRequest,
    Sessions.ListSessionsResponse
  >;
  'session.Rename': Call<SessionRef & { title: string }, void>;
  'session.Pin': Call<SessionRef, void>;
  'session.Unpin': Call<SessionRef, void>;
  'session.Archive': Call<SessionRef, void>;
  'session.Restore': Call<SessionRef, void>;
  'session.Delete': Call<SessionRef, void>;
  'session.Fork': Call<SessionRef & { up_to_seq?: number }, SessionRef>;
  'session.MoveToProject': Call<SessionRef & ProjectRef, Sessions.Session>;
  'session.NoteRegroup': Call<NoteRegroupRequest, NoteRegroupResponse>;
  'session.SetPermissionMode': Call<
    SessionRef & { permission_mode: PermissionMode; confirm_full_access?: boolean },
    Sessions.Session
  >;
  'session.SetUltracode': Call<SessionRef & { enabled: boolean }, Sessions.Session>;
  'session.SwitchModel': Call<SwitchModelRequest, void>;
  'session.PreviewSwitchModel': Call<PreviewSwitchRequest, SwitchPreview>;
  'session.SendMessage': Call<ClientMessage, SendMessageResponse>;
  'session.EditMessage': Call<ClientMessage & { seq: number }, SendMessageResponse>;
  'session.AnswerApproval': Call<AnswerApprovalRequest, void>;
  'session.StopTurn': Call<SessionRef & { scope: 'turn' }, void>;
  'session.StopSubagent': Call<SessionRef & { tool_call_id: string }, void>;
  'session.ListQueuedMessages': Call<SessionRef, Queue>;
  'session.UpdateQueuedMessage': Call<UpdateQueuedMessageRequest, QueuedMessage>;
  'session.WithdrawQueuedMessage': Call<QueuedMessageRef, void>;
  'session.ReorderQueuedMessages': Call<SessionRef & { client_msg_ids: string[] }, Queue>;
  'session.SteerQueuedMessage': Call<QueuedMessageRef, Queue>;
  'session.ResumeQueuedMessage': Call<QueuedMessageRef, Queue>;
  'session.ResumeQueuedMessages': Call<SessionRef, Queue>;
  'session.OpenSideChat': Call<SessionRef & { client_ref: string }, SideChat>;
  'session.GetSideChat': Call<SideChatRef, SideChat>;
  'session.SendSideChatMessage': Call<SendSideChatMessageRequest, SideChatTurn>;
  'session.StopSideChat': Call<SideChatRef & { turn_id: string }, SideChat>;
  'session.CloseSideChat': Call<SideChatRef, void>;
  'session.ListSlashCommands': Call<ListSlashCommandsRequest, ListSlashCommandsResponse>;
  'session.ListSessionSources': Call<
    SessionRef & { limit?: number },
    Sessions.ListSessionSourcesResponse
  >;
  'session.CreateAttachmentUpload': Call<Uploads.AttachmentCreate, Uploads.AttachmentUpload>;
  'session.GetAttachmentURL': Call<SessionRef & { attachment_id: string }, { url: string }>;
  'session.ExportSessionShare': Call<
    SessionRef & { include_native: boolean },
    Sessions.SessionShare
  >;
  'session.CreateSessionImport': Call<Imports.CreateSessionImportRequest, Imports.SessionImport>;
  'session.GetSessionImport': Call<{ import_id: string }, Imports.SessionImport>;
  'session.CommitSessionImport': Call<{ import_id: string }, Imports.SessionImport>;
  'session.LookupSessionImports': Call<
    Imports.LookupSessionImportsRequest,
    Imports.LookupSessionImportsResponse
  >;
  'session.ListImportOrigins': Call<Nothing, Imports.ListImportOriginsResponse>;
  'messaging.FetchMessages': Call<FetchMessagesRequest, FetchMessagesResponse>;

  'connector.ListGrants': Call<Nothing, Connector.ListConnectorsResponse>;
  'connector.ListConnectorCatalog': Call<Nothing, Connector.ListConnectorCatalogResponse>;
  'connector.GetConnectorAccess': Call<ConnectorRef, Connector.ConnectorAccess>;
  'connector.SetConnectorTool': Call<
    ConnectorRevision & { tool_id: string; enabled: boolean },
    Connector.ConnectorAccess
  >;
  'connector.Revoke': Call<ConnectorRevision, void>;
  'connector.ListGithubRepos': Call<
    ConnectorRef & PageRequest & { owner?: string; q?: string; refresh?: boolean },
    Connector.ListGithubReposResponse
  >;
  'connector.CreateGithubRepo': Call<
    ConnectorRef & { owner: string; name: string; private: boolean },
    Connector.GithubRepo
  >;
  'connector.StartConnect': Call<Connector.StartConnectRequest, Connector.StartConnectResponse>;
  'connector.StartGithubConnect': Call<
    Connector.StartConnectRequest,
    Connector.StartConnectResponse
  >;
  'connector.StartGmailConnect': Call<
    Connector.StartConnectRequest,
    Connector.StartConnectResponse
  >;
  'connector.FinishConnect': Call<{ finish: string }, Connector.FinishConnectResponse>;

  'secrets.ListSecrets': Call<Pick<SecretMeta, 'scope' | 'scope_id'>, ListSecretsResponse>;
  'secrets.PutSecret': Call<
    Omit<SecretMeta, 'secret_id' | 'masked_value'> & { value: string },
    SecretMeta
  >;
  'secrets.RotateSecret': Call<{ secret_id: string; value: string }, SecretMeta>;
  'secrets.DeleteSecret': Call<{ secret_id: string }, void>;

  'billing.ListPlans': Call<Nothing, Billing.ListPlansResponse>;
  'billing.CreateOrder': Call<Billing.CreateOrderRequest, Billing.CreateOrderResponse>;
  'billing.ListOrders': Call<
    PageRequest & { from?: string; to?: string },
    Billing.ListOrdersResponse
  >;
  'billing.GetSubscription': Call<Partial<WorkspaceRef>, Billing.SubscriptionDetail>;
  'billing.CancelAtPeriodEnd': Call<{ subscription_id?: string }, Billing.Subscription>;
  'billing.ResumeSubscription': Call<{ subscription_id?: string }, Billing.Subscription>;
  'billing.CreatePortalSession': Call<{ return_url?: string }, Billing.PortalSession>;

  'preview.OpenSite': Call<Preview.OpenSiteRequest, Preview.PreviewLink>;
  'preview.OpenFile': Call<Preview.OpenFileRequest, Preview.PreviewLink>;
  'preview.ListPorts': Call<ProjectRef, Preview.ListPreviewPortsResponse>;
  'preview.CreateShare': Call<CreateShareRequest, Share>;
  'preview.ListShares': Call<ProjectRef, ListSharesResponse>;
  'preview.RevokeShare': Call<{ share_id: string }, Share>;
  'preview.GetDesktopStatus': Call<WorkspaceRef, Desktop.DesktopStatus>;
  'preview.GetDesktopSnapshot': Call<WorkspaceRef & { w: number }, Desktop.DesktopSnapshot>;
  'preview.OpenDesktop': Call<Desktop.OpenDesktopRequest, Desktop.DesktopLink>;
  'preview.ReleaseDesktopControl': Call<WorkspaceRef, void>;

  'notify.ListNotifications': Call<
    Notifications.ListNotificationsRequest,
    Partial<Notifications.ListNotificationsResponse>
  >;
  'notify.MarkRead': Call<
    Notifications.MarkNotificationsReadRequest,
    Notifications.MarkNotificationsReadResponse
  >;
  'config.GetConfig': Call<ConfigRef, ScopeConfig>;
  'config.PutConfig': Call<ConfigRef & ScopeConfig & { expected_version?: number }, ScopeConfig>;
  'usage.Query': Call<QueryUsageRequest, QueryUsageResponse>;

  'plugin.ListPlugins': Call<Nothing, Plugins.ListPluginsResponse>;
  'plugin.SavePlugin': Call<Plugins.SavePluginRequest, Plugins.Plugin>;
  'plugin.SetPluginEnabled': Call<{ plugin_id: string; enabled: boolean }, Plugins.Plugin>;
  'plugin.DeletePlugin': Call<{ plugin_id: string }, void>;
  'plugin.ListInventory': Call<WorkspaceRef & MachineRef, Plugins.ListInventoryResponse>;

  'schedule.ListSchedules': Call<Schedules.ListSchedulesRequest, Schedules.ListSchedulesResponse>;
  'schedule.UpsertSchedule': Call<Schedules.UpsertScheduleRequest, Schedules.ScheduleTask>;
  'schedule.Toggle': Call<Schedules.ToggleScheduleRequest, Schedules.ScheduleTask>;
  'schedule.RunNow': Call<Schedules.ScheduleTaskRef, Schedules.ScheduleRun>;
  'schedule.ConfirmDraft': Call<Schedules.ScheduleTaskRef, Schedules.ScheduleTask>;
  'schedule.DiscardDraft': Call<Schedules.ScheduleTaskRef, void>;
  'schedule.DeleteSchedule': Call<Schedules.ScheduleTaskRef, void>;
  'schedule.ListRuns': Call<Schedules.ScheduleTaskRef, Schedules.ListScheduleRunsResponse>;

  'upload.Begin': Call<
    ProjectRef & { dest_dir: string; archive_bytes: number; chunk_count: number },
    Uploads.Upload
  >;
  'upload.ChunkURL': Call<UploadRef & { index: number }, Uploads.UploadChunkURL>;
  'upload.Commit': Call<UploadRef & { chunks: Uploads.UploadedChunk[] }, Uploads.Upload>;
  'upload.Get': Call<UploadRef, Uploads.Upload>;
  'upload.GetDownloadURL': Call<UploadRef, { url: string }>;

  'machine.ListMachines': Call<Partial<WorkspaceRef>, Machines.ListMachinesResponse>;
  'machine.RenameMachine': Call<MachineRef & { name: string }, Machines.Machine>;
  'machine.RevokeMachine': Call<MachineRef, Machines.Machine>;
  'machine.GetMachinePolicy': Call<WorkspaceRef & MachineRef, Machines.MachinePolicy>;
  'machine.ListExecRecords': Call<
    Partial<WorkspaceRef & SessionRef> & MachineRef & PageRequest,
    Machines.ListExecRecordsResponse
  >;
  'machine.SetInventorySync': Call<
    WorkspaceRef & MachineRef & { enabled: boolean },
    Machines.Machine
  >;
  'machine.RequestProjectScan': Call<WorkspaceRef & MachineRef, Machines.ProjectScan>;
  'machine.GetProjectScan': Call<{ scan_id: string }, Machines.ProjectScan>;
  'machine.RequestProjectImport': Call<{ scan_id: string; paths: string[] }, Machines.ProjectScan>;

  'sync.GetSyncSettings': Call<Sync.SyncTarget, Sync.SyncSettings>;
  'sync.PutSyncSettings': Call<Sync.PutSyncSettingsRequest, Sync.SyncSettings>;
  'sync.ListSyncOverrides': Call<Nothing, Sync.ListSyncOverridesResponse>;
  'sync.ListDevices': Call<Nothing, ListDevicesResponse>;
  'sync.RegisterDevice': Call<RegisterDeviceRequest, Device>;
}

/** The id of an operation that can be called. One that the service's table lacks can't. */
export type OperationId = keyof ServiceCalls & ListedOperation;

interface AccountRef {
  /** Of a `SubscriptionAccount`. */
  account_id: string;
}

interface WorkspaceRef {
  workspace_id: string;
}

interface ProjectRef {
  project_id: string;
}

/** With a session these are the files that its agent sees. */
interface FilePlace extends ProjectRef {
  session_id?: string;
}

interface SessionRef {
  session_id: string;
}

interface QueuedMessageRef extends SessionRef {
  clientMsgId: string;
}

interface UpdateQueuedMessageRequest extends QueuedMessageRef {
  text: string;
  /**
   * Changes no words, and tells whether somebody is about to. The message waits for them, with all behind
   * it, until it is saved, `false` comes, or `true` wasn't said for five minutes.
   */
  editing?: boolean;
}

interface Queue {
  items?: readonly QueuedMessage[];
}

interface SideChatRef {
  side_chat_id: string;
}

interface ConnectorRef {
  connector_ref: string;
}

/** Refused when the access has changed since. */
interface ConnectorRevision extends ConnectorRef, Pick<Connector.ConnectorAccess, 'revision'> {}

interface ConfigRef {
  scope: 'user';
  scope_id: string;
}

interface UploadRef {
  upload_id: string;
}

interface MachineRef {
  machine_id: string;
}
