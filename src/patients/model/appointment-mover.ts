/** The agenda, as far as a client that was entered twice needs it. */
export interface AppointmentMover {
  /**
   * Gives how many appointments now belong to the other client. It writes in a transaction of its own: call it
   * outside any other.
   */
  moveAppointments(sourceId: string, target: { readonly id: string; readonly name: string }): Promise<number>;
}
