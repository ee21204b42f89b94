import { todayLocalDate } from '@/lib/dates.ts';
import { monthOfDate, monthPeriod } from '@/reports/model/day-keys.ts';
import { buildManagementReport } from '@/reports/model/management-report.ts';
import type { ClinicContainer } from '../support/clinic-container.ts';

/** The cash books that the accountant got, each once its month was over. */
export class ClosedBooks {
  private readonly clinic: ClinicContainer;
  private readonly books = new Map<string, string>();
  private month = monthOfDate(todayLocalDate());

  constructor(clinic: ClinicContainer) {
    this.clinic = clinic;
  }

  /** Call it whenever time has passed. */
  async handOver(): Promise<void> {
    const today = monthOfDate(todayLocalDate());
    if (today === this.month) return;
    this.books.set(this.month, await this.read(this.month));
    this.month = today;
  }

  /** Whatever was corrected, reversed or cancelled since has to stand in its own month. */
  async findChanged(): Promise<string[]> {
    const changed: string[] = [];
    for (const [month, then] of this.books) {
      const now = await this.read(month);
      if (now !== then) changed.push(`the cash book of ${month} was ${then} and is ${now}`);
    }
    return changed;
  }

  private async read(month: string): Promise<string> {
    const { records } = this.clinic.managementReports;
    const report = buildManagementReport(await records.read({ ...monthPeriod(month), basis: 'cash' }));
    const { totalInflow, totalOutflow } = report.cashBook.summary;
    return `${totalInflow} in and ${totalOutflow} out`;
  }
}
