/** What `usage.Query` is asked: at most 366 days. Times carry the offset of the asking device. */
export interface QueryUsageRequest {
  from: string;
  to: string;
  group_by: 'day' | 'model' | 'session' | 'credential_source';
  /** Kinds of use, joined by commas. */
  sources?: string;
  /** Keeps the use of one model on several accounts apart. */
  split_credential?: boolean;
  /** The time zone that days are counted in. */
  tz?: string;
}

export interface QueryUsageResponse {
  buckets?: UsageBucket[];
  /** When the oldest use in the answer happened. */
  first_at?: string;
}

export interface UsageBucket {
  /** The day, the model's id, the session's id (empty for the assistant) or the kind of account. */
  key: string;
  /** Of a subscription. */
  provider?: string;
  credential_class?: 'platform' | 'byok' | 'subscription' | (string & {});
  /** The session's. */
  title?: string;
  input_tokens?: number;
  output_tokens?: number;
  /** An estimate. Absent where nothing has a price. */
  cost_usd?: number;
  /** Requests without a price, which the estimate lacks. */
  uncosted_requests?: number;
}
