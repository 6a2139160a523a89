/** What an agent asks the user, as the event of a session's log carries it. */
export interface ApprovalPayload {
  approval_id: string;
  kind:
    | 'permission'
    | 'question'
    | 'desktop_help'
    | 'sensitive_path'
    | 'secret_request'
    | (string & {});
  tool?: string;
  tool_call_id?: string;
  question?: string;
  /** The command, the path, or the e-mail that `action` sends. */
  detail?: string;
  /** The answers to choose from. */
  options?: string[];
  /** Several questions at once, in place of `question`. */
  questions?: ApprovalQuestion[];
  /** Confirms something that leaves the machine, an e-mail for instance. */
  action?: { type?: string };
  expires_at?: string;
  /** The place on a device that a tool wants to reach. */
  sensitive_path?: {
    reason?: string;
    machine_name?: string;
    path?: string;
    op?: 'read' | 'write' | 'exec' | (string & {});
    command?: string;
  };
  secret_request?: { reason?: string; label?: string; env_name?: string };
}

/** One of the questions that an agent asks at once. */
export interface ApprovalQuestion {
  question_id: string;
  header?: string;
  question: string;
  options?: { label: string; description?: string }[];
  multi_select?: boolean;
  allow_other?: boolean;
  secret?: boolean;
}

export interface AnswerApprovalRequest {
  approval_id: string;
  decision: 'allow' | 'deny' | 'answer';
  /** The reply to a single question, or the user's note on a denial. */
  answer?: string;
  /** Allows what is like it for the rest of the task. */
  scope?: 'session';
  /** One entry for each of `questions`, in their order. */
  answers?: { question_id: string; answers: string[] }[];
  secret_value?: string;
}
