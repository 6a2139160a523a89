import { ApiError, NetworkError } from '@qd/core/api/errors.ts';
import type { RealtimeMetric } from '@qd/core/realtime/connection/connectionInfo.ts';
import { HttpAbortError } from '@qd/core/runtime.ts';

const LINE_MAX_LENGTH = 200;

/** Notes a line for whoever looks into a problem. The desktop app keeps these in its log. */
export function logDiag(line: string): void {
  console.warn(`[diag] ${line}`);
}

function diagFirstLine(text: string): string {
  return (text.split(/\r?\n/, 1)[0] ?? '').slice(0, LINE_MAX_LENGTH);
}

/** Nothing for a call that its caller cancelled. */
export function apiFailureDiag(operation: string, error: unknown): string | undefined {
  if (error instanceof HttpAbortError) return undefined;
  if (error instanceof ApiError) {
    const { status, code, body } = error;
    return `api ${operation} 失败 status=${status} code=${code}${reasonOf(body?.details)}`;
  }
  if (error instanceof NetworkError) {
    const { cause } = error;
    return `api ${operation} 网络失败${cause instanceof Error ? ` ${nameAndMessage(cause)}` : ''}`;
  }
  return `api ${operation} 失败 ${error instanceof Error ? nameAndMessage(error) : typeof error}`;
}

/** Follows the realtime connection in the console, and notes what went wrong with it. */
export function realtimeMetricSink(metric: RealtimeMetric): void {
  console.debug('[realtime]', metric);
  const line = realtimeMetricDiag(metric);
  if (line !== undefined) logDiag(line);
}

/** Nothing while all is well. */
export function realtimeMetricDiag(metric: RealtimeMetric): string | undefined {
  switch (metric.type) {
    case 'dropped': {
      const seconds = Math.round(metric.connectedMs / 1000);
      return `realtime 断开 reason=${metric.reason} 已连 ${seconds}s`;
    }
    case 'connected': {
      const { attempt, elapsedMs, wake } = metric;
      if (attempt <= 1) return undefined;
      const after = wake === undefined ? '' : ` wake=${wake}`;
      return `realtime 重连成功 第 ${attempt} 次 用时 ${elapsedMs}ms${after}`;
    }
    case 'probe':
      if (metric.outcome === 'alive') return undefined;
      return `realtime 探活 ${metric.reason} → ${metric.outcome} ${metric.ms}ms`;
  }
}

/** ` reason=…` when the details of an error name one. */
export function reasonOf(details: Record<string, unknown> | undefined): string {
  return typeof details?.reason === 'string' ? ` reason=${details.reason}` : '';
}

function nameAndMessage({ name, message }: Error): string {
  return `${name}: ${diagFirstLine(message)}`;
}
