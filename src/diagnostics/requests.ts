export interface DiagnosticRequests {
  /** Puts an error of the page into the diagnostic log. "dropped" when there are too many of them. */
  'qx:shorts:diag:report': (payload: {
    message?: string;
    stack?: string;
  }) => { ok: true } | { ok: false; dropped: true };
}
